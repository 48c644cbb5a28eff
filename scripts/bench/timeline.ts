// What people do with 100,000 changed files, by the longest time that it holds the window, against ten of them.
import type { BenchRow } from '../bench.ts';
import { invoke, standstillDuring, withNewFiles } from './status.ts';

const ROUNDS = 3;
const click = (selector: string): string => `document.querySelector('${selector}').click()`;
const selectAll = click('#id-orvik-timeline-clickable-select-all-next-version-files');
const filterChanged = click('#showChangedItems-toolbar-button button');

async function measured(files: number): Promise<Record<string, number>> {
  return withNewFiles(files, async (page, workdir) => {
    const during = (act: string) => page.evaluate<number>(standstillDuring(act));
    await page.getByText(`Changes · ${files}`).waitFor();
    const rounds = { selected: [] as number[], listed: [] as number[] };
    for (let round = 0; round < ROUNDS; round++) {
      rounds.selected.push(await during(selectAll));
      rounds.listed.push(await during(filterChanged));
      await during(filterChanged);
    }
    return {
      'selecting 100,000 changed files': Math.min(...rounds.selected),
      'listing them in the file browser': Math.min(...rounds.listed),
      'making a version of them': await during(invoke('version.create', workdir)),
    };
  });
}

export async function bench(): Promise<BenchRow[]> {
  const [many, few] = [await measured(100_000), await measured(10)];
  return Object.entries(many).map(([what, ours]) => {
    const reference = few[what]!;
    return { what: `standstill while ${what}`, ours, reference, ratio: ours / reference, unit: 'ms' };
  });
}
