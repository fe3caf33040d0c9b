/** Whether the element is on a page or a tab that something else lies over. */
export function isOutOfReach(element: Element | null): boolean {
  return !!element?.closest('[inert], [data-behind]');
}
