import { inSlices, StatusFlag } from '../../backend/index.ts';
import { statusItemsOf } from '../../testing/status-items.ts';
import { listChangedFiles } from './changed-files.ts';

const { StageAdded, WdAdded, WdDeleted, WdExcluded, WdIgnored, WdModified, Untouched } = StatusFlag;

it('lists changed files in the order in which people read them, with what became of each', async () => {
  const items = statusItemsOf({
    'B.txt': WdModified,
    'a.txt': WdAdded | WdModified,
    'c.txt': WdDeleted,
    'd/ä.txt': StageAdded,
    'd/z.txt': WdModified | WdDeleted,
    'quiet.txt': Untouched,
    'excluded.txt': WdAdded | WdExcluded,
    'ignored.txt': WdAdded | WdIgnored,
    'folder/': WdAdded,
  });
  const files = await inSlices(listChangedFiles(items));
  expect(files.map(({ path, change }) => `${path} ${change}`)).toEqual([
    'a.txt added',
    'B.txt modified',
    'c.txt deleted',
    'd/ä.txt added',
    'd/z.txt modified',
  ]);
});
