import assert from 'node:assert/strict';
import { test, type TestContext } from 'node:test';
import { ProtoCmdListVersions } from '../../desktop/ui/schema/index.ts';
import { writeRecords } from './many-versions.ts';
import { VersionList, type Version } from './version-list.ts';

const hashOf = (i: number): string => i.toString(16).padStart(64, '0');
const damaged = (): never => {
  throw new Error('damaged');
};

/** Everything has to come out alike where nothing of it could be compiled. */
function both(name: string, check: () => void): void {
  test(name, check);
  test(`${name}, without a compiler`, (context: TestContext) => {
    context.mock.method(process, 'dlopen', () => {
      throw Object.assign(new Error('no such file'), { code: 'ERR_DLOPEN_FAILED' });
    });
    check();
  });
}

both('rows say the same as the records that they were made of', () => {
  const messages = [
    '',
    'plain',
    'two\nlines, "quoted" \\ and more',
    'größer 🎨',
    '["",',
    '\ud800',
    'long '.repeat(500),
  ];
  const plainDates = [0, 1.5, 1798212045871, 1798212036423.217];
  for (const dates of [plainDates, [-1e-9, 1e21, ...plainDates]]) {
    const versions = Array.from({ length: 2000 }, (_, i): Version => ({
      hash: hashOf(i),
      // Some go back further than to the version before, and some to one that is gone.
      parent: i % 7 ? hashOf(i - (i % 5 ? 1 : 3)) : i % 2 ? hashOf(i + 5000) : '',
      date: dates[i % dates.length]! + i,
      message: messages[i % messages.length]!,
      tree: i % 4 ? hashOf(i) : '',
      ...(i % 3 && { written: 1798212036423 + i / 7 }),
      ...(i % 11 === 0 && { taken: { other: hashOf(i) } }),
    }));
    const rows = VersionList.of(versions).toRows();
    const all = versions.map(({ hash }) => rows.get(hash)!);
    const known = new Map(versions.map(({ hash }, i) => [hash, i]));
    assert.deepEqual(
      all.map((row) => [rows.hashOf(row), rows.dateOf(row), rows.writtenOf(row)]),
      versions.map(({ hash, date, written }) => [hash, date, written ?? 0]),
    );
    assert.deepEqual(
      [...rows.before(all)],
      versions.map(({ parent }) => known.get(parent) ?? -1),
    );
    for (const which of ['all', 'left'] as const) {
      const records = writeRecords(26, rows.count, [
        { tag: 18, texts: rows.bytes, places: rows.hashes(all) },
        ...rows.messages(26, all, new Map([[all[1]!, 'another']])),
        { tag: 34, texts: rows.bytes, places: rows.parents(all, which) },
      ]);
      assert.deepEqual(
        ProtoCmdListVersions.deserializeBinary(records)
          .getVersionsList()
          .map((each) => [each.getHash(), each.getMessage(), each.getParent()]),
        versions.map(({ hash, message, parent }, i) => [
          hash,
          i === 1 ? 'another' : message.toWellFormed(),
          which === 'all' || known.has(parent) ? parent : '',
        ]),
      );
    }
    for (const hash of [hashOf(99999), '']) assert.equal(rows.get(hash), undefined);
  }
});

both('damage in any row is found', () => {
  const versions = [0, 1].map((i) => ({ hash: hashOf(i), parent: '', date: i, message: 'm', tree: hashOf(2) }));
  const { bytes } = VersionList.of(versions).toRows();
  const text = bytes.toString();
  const damages: Record<string, string> = {
    'a name that leads elsewhere': text.replace(hashOf(1), `../${hashOf(1).slice(3)}`),
    'no end of the message': text.replace('"m","', '"m'),
    'a longer name of the top folder': text.replace(`"${hashOf(2)}`, `"0${hashOf(2)}`),
    'a row cut short': text.slice(0, -12),
    'a date that is none': text.replace(',1,"m"', ',1x,"m"'),
    'a character that nobody can write': text.replace(',1,"m"', String.raw`,1,"\m"`),
    'zeros in the middle': `${text.slice(0, 90)}${'\0'.repeat(40)}${text.slice(130)}`,
  };
  for (const [what, harmed] of Object.entries(damages))
    assert.throws(
      () => new VersionList(Buffer.from(harmed), damaged).toRows().messages(26, [0, 1], new Map()),
      /damaged/,
      what,
    );
});

both('a record holds numbers and texts of any size', () => {
  const dates = [-5, 0, 1.5, 127, 128, 1798212045871, 1e300];
  const messages = [0, 1, 63, 64, 100, 8192, 20_000].map((length) => 'ö'.repeat(length));
  const texts = Buffer.from(messages.join(''));
  const ends = messages.map((_, i) => Buffer.byteLength(messages.slice(0, i + 1).join('')));
  const places = Int32Array.from(ends.flatMap((end, i) => [ends[i - 1] ?? 0, end]));
  const records = writeRecords(26, dates.length, [
    { tag: 8, numbers: Float64Array.from(dates) },
    { tag: 26, texts, places },
  ]);
  assert.deepEqual(
    ProtoCmdListVersions.deserializeBinary(records)
      .getVersionsList()
      .map((each) => [each.getDate(), each.getMessage()]),
    [0, 0, 1, 127, 128, 1798212045871, Number.MAX_SAFE_INTEGER].map((date, i) => [date, messages[i]]),
  );
});
