/** What `document.caretPositionFromPoint` tells of a text field, for browsers that don't know it. */
export function caretInField(x: number, y: number): { offsetNode: Node; offset: number } | null {
  const field = document.elementFromPoint(x, y);
  const isInput = field instanceof HTMLInputElement;
  if (!isInput && !(field instanceof HTMLTextAreaElement)) return null;
  // They only tell of texts that lie open, as in this copy.
  const copy = document.createElement('div');
  const look = getComputedStyle(field);
  for (const name of look) copy.style.setProperty(name, look.getPropertyValue(name));
  const { left, top } = field.getBoundingClientRect();
  Object.assign(copy.style, {
    position: 'fixed',
    inset: 'auto',
    left: `${left}px`,
    top: `${top}px`,
    margin: '0',
    zIndex: '2147483647',
    overflow: 'hidden',
  });
  if (isInput) copy.style.whiteSpace = 'pre';
  // With something after it, a last empty line has its height.
  copy.textContent = `${field.value}\u200b`;
  document.body.append(copy);
  copy.scrollTo(field.scrollLeft, field.scrollTop);
  const offset = document.caretRangeFromPoint(x, y)?.startOffset ?? 0;
  copy.remove();
  return { offsetNode: field, offset: Math.min(offset, field.value.length) };
}
