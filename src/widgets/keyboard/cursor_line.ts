export type Field = HTMLInputElement | HTMLTextAreaElement;

const textStyles = [
  'fontFamily',
  'fontSize',
  'fontWeight',
  'fontStyle',
  'letterSpacing',
  'lineHeight',
  'overflowWrap',
  'paddingTop',
  'paddingRight',
  'paddingLeft',
  'tabSize',
  'textIndent',
  'whiteSpace',
  'wordBreak',
] as const;

/**
 * Where on screen the line with the cursor stands. The browser does not tell, so a text area's words up to there are
 * laid out once more.
 */
export function cursorLineOf(field: Field): { readonly top: number; readonly bottom: number } {
  const { top, bottom } = field.getBoundingClientRect();
  if (field instanceof HTMLInputElement) return { top, bottom };
  const copy = document.createElement('div');
  const styles = getComputedStyle(field);
  for (const name of textStyles) copy.style[name] = styles[name];
  Object.assign(copy.style, {
    position: 'fixed',
    top: '0',
    visibility: 'hidden',
    boxSizing: 'border-box',
    // The size was read as it shows, with what the member's text size adds.
    textSizeAdjust: 'none',
    width: `${field.clientWidth}px`,
  });
  // As high as a line, whatever the font.
  const cursor = document.createElement('span');
  cursor.style.cssText = 'display: inline-block; width: 0; height: 1lh; vertical-align: top';
  copy.append(field.value.slice(0, field.selectionEnd), cursor);
  document.body.append(copy);
  const start = top + field.clientTop - field.scrollTop + cursor.offsetTop;
  const line = { top: start, bottom: start + cursor.offsetHeight };
  copy.remove();
  return line;
}
