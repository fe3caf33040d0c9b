import { scrollerOf } from '../motion/scroll_follow';

/** Lets text fields grow with their text in browsers that don't know `field-sizing`. */
export function growFields(): void {
  const { prototype } = HTMLTextAreaElement;
  const { setRangeText } = prototype;
  const value = Object.getOwnPropertyDescriptor(prototype, 'value');
  Object.defineProperties(prototype, {
    value: {
      ...value,
      set(text) {
        value?.set?.call(this, text);
        grow(this);
      },
    },
    setRangeText: {
      value(...change: Parameters<typeof setRangeText>) {
        setRangeText.apply(this, change);
        grow(this);
      },
    },
  });
  document.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLTextAreaElement) grow(target);
  });

  // In the next frame: the browser calls it an error when they change again at once.
  const widths = new ResizeObserver((changes) => {
    requestAnimationFrame(() => {
      for (const { target } of changes) grow(target as HTMLTextAreaElement);
    });
  });

  const followFields = (node: Node) => {
    if (!(node instanceof Element)) return;
    for (const field of [node, ...node.getElementsByTagName('textarea')]) {
      if (!(field instanceof HTMLTextAreaElement)) continue;
      grow(field);
      widths.observe(field);
    }
  };
  const arrivals = new MutationObserver((changes) => {
    for (const { addedNodes } of changes) addedNodes.forEach(followFields);
  });
  arrivals.observe(document, { childList: true, subtree: true });
  followFields(document.body);
}

/** By its rows: unlike a height, they leave it as elastic as it is in newer browsers. */
function grow(field: HTMLTextAreaElement): void {
  if (!field.isConnected) return;
  const { scrollTop } = field;
  // It takes as much room as before, so that what it scrolls in stays in place.
  field.style.marginBottom = `${field.offsetHeight}px`;
  field.rows = 1;
  const { paddingTop, paddingBottom, lineHeight } = getComputedStyle(field);
  const padding = Number.parseFloat(paddingTop) + Number.parseFloat(paddingBottom);
  field.rows = Math.round((field.scrollHeight - padding) / Number.parseFloat(lineHeight));
  field.style.marginBottom = '';
  // The browser has scrolled the field to the cursor. Where it need not scroll any more, what it lies in does so.
  const rest = scrollTop - field.scrollTop;
  if (rest > 0) scrollerOf(field)?.scrollBy(0, rest);
}
