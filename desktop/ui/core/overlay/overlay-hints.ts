/** Shown in turn while a long operation runs. */
export const OVERLAY_HINTS = [
  'Local versions are saved on your machine.',
  "Double-click a version's message in the timeline to rename it.",
  'Files in a pending changelist are checked out on the Ravelint server — teammates can see you have them open.',
  'Submitting a changelist pushes the changes to the Ravelint server for the whole team.',
  'Drag files onto a pending changelist card to check them out into that changelist.',
  'Drag files onto the Next Version card to start tracking them for local versions.',
  'Drag a file between pending changelists to move it.',
  'Hold the cursor over a folder while dragging to navigate into it — the highlight charges over one second.',
  'Only track files you actively work on — fewer tracked files means a faster Detect Changes.',
  'Tracking a folder automatically includes every file inside it.',
  'Syncing brings the latest server state into your workspace — your local versions are preserved.',
  'Detect Changes (the refresh icon, top-left) re-scans the workspace if something looks stale.',
];

/** The place of a hint drawn by chance, never the one shown before. */
export function drawHint(count: number, previous: number, random: () => number = Math.random): number {
  if (count <= 1) return 0;
  let drawn = previous;
  while (drawn === previous) drawn = Math.floor(random() * count);
  return drawn;
}
