import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ProtoCmdListVersion, ProtoCmdListVersions } from '../../desktop/ui/schema/index.ts';
import { RecordWriter } from './record-writer.ts';
import { VersionList, type Version } from './version-list.ts';

const hashOf = (i: number): string => i.toString(16).padStart(64, '0');
const damaged = (): never => {
  throw new Error('damaged');
};

test('rows say the same as the records that they were made of', () => {
  const messages = [
    '',
    'plain',
    'two\nlines, "quoted" \\ and more',
    'größer 🎨',
    '["",',
    '\ud800',
    'long '.repeat(5000),
  ];
  const versions = Array.from({ length: 2000 }, (_, i): Version => ({
    hash: hashOf(i),
    // Some go back further than to the version before, and some to one that is gone.
    parent: i % 7 ? hashOf(i - (i % 5 ? 1 : 3)) : i % 2 ? hashOf(i + 5000) : '',
    date: [-1e-9, 1e21, 1.5, 1798212045871][i % 4]! + i,
    message: messages[i % messages.length]!,
    tree: i % 4 ? hashOf(i) : '',
    ...(i % 3 && { written: 1798212036423 + i / 7 }),
    ...(i % 11 === 0 && { taken: { other: hashOf(i) } }),
  }));
  const rows = VersionList.of(versions).toRows();
  assert.equal(rows.count, versions.length);
  const known = new Map(versions.map((version, row) => [version.hash, row]));
  for (const { hash, parent, date, message, written } of versions) {
    const row = rows.get(hash)!;
    const writer = new RecordWriter(10);
    rows.writeHash(writer, 18, row);
    rows.writeMessage(writer, 26, row);
    rows.writeParent(writer, 34, row);
    assert.deepEqual(
      [rows.hashOf(row), rows.before(row), rows.dateOf(row), rows.writtenOf(row)],
      [hash, known.get(parent), date, written ?? 0],
    );
    const {
      hash: ownHash,
      message: ownMessage,
      parent: ownParent,
    } = ProtoCmdListVersion.deserializeBinary(writer.finish()).toObject();
    assert.deepEqual([ownHash, ownMessage, ownParent], [hash, message.toWellFormed(), parent]);
  }
  assert.equal(rows.get(hashOf(99999)), undefined);
  assert.equal(rows.get(''), undefined);
});

test('damage in any row is found', () => {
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
      () => new VersionList(Buffer.from(harmed), damaged).toRows().writeMessage(new RecordWriter(10), 26, 1),
      /damaged/,
      what,
    );
});

test('a record holds numbers of any size, and texts longer than its room', () => {
  const written = (date: number, message: string): object => {
    const writer = new RecordWriter(1);
    for (const text of ['', message]) {
      writer.begin(26);
      writer.number(8, date);
      writer.text(26, text);
      writer.end();
    }
    const [first, second] = ProtoCmdListVersions.deserializeBinary(writer.finish()).getVersionsList();
    assert.deepEqual([first!.getDate(), first!.getMessage()], [second!.getDate(), '']);
    return [second!.getDate(), second!.getMessage()];
  };
  for (const length of [0, 1, 120, 130, 20_000]) {
    const message = 'ö'.repeat(length);
    assert.deepEqual(written(1798212045871, message), [1798212045871, message]);
  }
  for (const [date, shown] of [
    [-5, 0],
    [1.5, 1],
    [1e300, Number.MAX_SAFE_INTEGER],
  ] as const)
    assert.deepEqual(written(date, 'm'), [shown, 'm']);
});
