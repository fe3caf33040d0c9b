/**
 * For the `ref` of an element whose children change their order. React moves a child by putting it in anew, and then
 * everything in it that once faded in does so again. Here it is moved as it is, where the browser can.
 */
export function moveWhole(parent: HTMLElement | null): void {
  if (!parent || !('moveBefore' in parent)) return;
  const { insertBefore } = parent;
  parent.insertBefore = (child, next) => {
    if (child.parentNode === parent) parent.moveBefore(child, next);
    else insertBefore.call(parent, child, next);
    return child;
  };
  parent.appendChild = (child) => parent.insertBefore(child, null);
}
