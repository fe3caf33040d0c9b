/**
 * For the `ref` of an element whose children change their order. React moves a child by putting it in anew, and then
 * everything in it that once faded in does so again. Here it is moved as it is, where the browser can.
 */
export function moveWhole(parent: HTMLElement | null): void {
  if (!parent || !('moveBefore' in parent)) return;
  const { insertBefore } = parent;
  parent.insertBefore = (child, next) => {
    if (child.parentNode === parent) withoutFocus(child, () => parent.moveBefore(child, next));
    else insertBefore.call(parent, child, next);
    return child;
  };
  parent.appendChild = (child) => parent.insertBefore(child, null);
}

/** The browser would scroll to a child that has the focus. */
function withoutFocus(child: Node, move: () => void): void {
  const { activeElement } = document;
  const focused = child.contains(activeElement) ? (activeElement as HTMLElement) : undefined;
  focused?.blur();
  move();
  focused?.focus({ preventScroll: true });
}
