/** Where a submitted changelist lies, seen from the workspace. */
export const ChangelistStatus = { Local: 0, New: 1, Old: 2, Disabled: 3 } as const;
export type ChangelistStatus = (typeof ChangelistStatus)[keyof typeof ChangelistStatus];

/** `current` is the changelist that the workspace is at, or the empty text. */
export function getChangelistStatus(number: string, current: string): ChangelistStatus {
  if (!number) return ChangelistStatus.Disabled;
  return current && Number(number) < Number(current) ? ChangelistStatus.Old : ChangelistStatus.New;
}
