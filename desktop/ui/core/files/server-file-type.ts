/** Whether only one person at a time may check out files of this type, as "binary+l" says. */
export function isExclusiveLockType(type: string): boolean {
  const plus = type.lastIndexOf('+');
  return plus >= 0 && type.slice(plus).toLowerCase().includes('l');
}
