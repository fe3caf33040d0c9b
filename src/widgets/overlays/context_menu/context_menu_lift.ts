/** What a copy outside of its place would not inherit any more. */
const inherited = ['color', 'font', 'letterSpacing', 'textAlign', 'colorScheme'] as const;

/** The pressed item, and the copy of it that stands over the darkened page in its place. */
export class ContextMenuLift {
  readonly rect: DOMRectReadOnly;
  /** How far the item was squeezed when the menu opened. */
  readonly startScale: number;
  readonly copy: HTMLElement;
  readonly #item: HTMLElement;

  constructor(item: HTMLElement) {
    const seen = item.getBoundingClientRect();
    this.#item = item;
    this.startScale = Number.parseFloat(getComputedStyle(item).scale) || 1;
    const width = atRest(seen.width, this.startScale);
    const height = atRest(seen.height, this.startScale);
    // The place of the item at rest: it is squeezed about its centre.
    this.rect = new DOMRect(
      seen.left + (seen.width - width) / 2,
      seen.top + (seen.height - height) / 2,
      width,
      height,
    );
    this.copy = copyOf(item);
  }

  /** How far the item has moved since, with the page or as new messages came below it. */
  get drift(): { x: number; y: number } {
    if (!this.#item.isConnected) return { x: 0, y: 0 };
    const now = this.#item.getBoundingClientRect();
    const { left, top, width, height } = this.rect;
    // By their centres: the item may still be squeezed.
    return {
      x: now.left + now.width / 2 - left - width / 2,
      y: now.top + now.height / 2 - top - height / 2,
    };
  }

  /** The copy takes the place of the item. */
  show(): void {
    this.#item.style.opacity = '0';
  }

  hide(): void {
    this.#item.style.opacity = '';
  }
}

/** To the fraction: the browser lays out in 64ths of a pixel, and a text that just fits would break anew. */
function atRest(length: number, scale: number): number {
  return Math.round((length / scale) * 64) / 64;
}

function copyOf(item: HTMLElement): HTMLElement {
  const copy = item.cloneNode(true) as HTMLElement;
  const look = getComputedStyle(item);
  for (const name of inherited) copy.style[name] = look[name];
  delete copy.dataset.squeezed;
  // It is only a picture: nothing on it can be read or reached a second time.
  copy.inert = true;
  // The page must not hold two elements of one name.
  for (const element of [copy, ...copy.querySelectorAll('[id], [data-testid]')]) {
    element.removeAttribute('id');
    element.removeAttribute('data-testid');
  }
  return copy;
}
