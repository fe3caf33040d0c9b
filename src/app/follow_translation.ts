/**
 * Browsers that translate the page put `<font>` elements in the place of texts. React would go on changing texts that
 * nobody sees, and fail where it takes them away. So each one returns to its place when it is touched, and the browser
 * translates it anew. Nothing is patched before the first translation.
 */
export function followTranslation(page: Element): void {
  /** By the text that it stands for. */
  const fonts = new WeakMap<Node, ChildNode>();
  /** Those that stand for a text already: one that goes, or is translated, may have had them beside it. */
  const taken = new WeakSet<Node>();
  /** By the text that has changed: a translation that was on its way then may be of the words before. */
  const secondLooks = new WeakMap<Node, ReturnType<typeof setTimeout>>();
  let isPatched = false;
  const putBack = (text: Node) => {
    const font = fonts.get(text);
    if (font?.parentNode !== text.parentNode) font?.replaceWith(text);
  };
  const learn = (records: MutationRecord[]) => {
    for (const record of records) {
      const { type, target, addedNodes, removedNodes, previousSibling, nextSibling } = record;
      if (type === 'characterData') {
        putBack(target);
        clearTimeout(secondLooks.get(target));
        secondLooks.set(target, setTimeout(putBack, 2000, target));
      }
      const [text] = removedNodes;
      if (!(text instanceof Text)) continue;
      const near = [...addedNodes, previousSibling, nextSibling].filter(isFont);
      const font = near.find((one) => !taken.has(one));
      if (!font) continue;
      taken.add(font);
      fonts.set(text, font);
      translation.observe(text, { characterData: true });
      if (isPatched) continue;
      isPatched = true;
      beforeMoves(touch);
      translation.observe(page, { childList: true, characterData: true, subtree: true });
    }
  };
  const translation = new MutationObserver(learn);
  const touch = (node: Node | null) => {
    learn(translation.takeRecords());
    if (node) putBack(node);
  };
  translation.observe(page, { childList: true, subtree: true });
}

const isFont = (node: Node | null): node is HTMLElement => node?.nodeName === 'FONT';

/** Calls `touch` with each node before it comes, goes or gets another one before it. */
function beforeMoves(touch: (node: Node | null) => void): void {
  for (const name of ['appendChild', 'insertBefore', 'removeChild'] as const) {
    const method: (...nodes: never[]) => Node = Node.prototype[name];
    Object.assign(Node.prototype, {
      [name](this: Node, ...nodes: never[]) {
        nodes.forEach(touch);
        return method.apply(this, nodes);
      },
    });
  }
}
