/** The page of a test has no layout, so nothing changes its size there. */
class NoSizes {
  observe(): void {}
  disconnect(): void {}
}

/** Gives every element the same height, so that long lists have rows to draw. Ends with the test's other stand-ins. */
export function pretendLayout(height = 600): void {
  vi.stubGlobal('ResizeObserver', NoSizes);
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(height);
  Element.prototype.scrollTo = () => {};
}
