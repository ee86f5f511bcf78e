/** Returns the closest ancestor that scrolls. */
export function findScrollingParentOf(element: Element | null | undefined): HTMLElement | null {
  let parent = element?.parentElement ?? null;
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent;
}
