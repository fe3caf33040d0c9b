/**
 * Runs in the page: does what browsers do that translate it. Soon after a text has come or changed, `<font>` elements with
 * its translation stand in its place. Here, that is the text in brackets, as it was when the browser asked for it.
 */
export function translatePage(): void {
  const untranslated = 'font, script, style, textarea, [translate="no"]';
  const translate = () => {
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const texts = new Map<Text, string>();
    while (walker.nextNode()) {
      const text = walker.currentNode as Text;
      const isDone = text.parentElement?.closest(untranslated);
      if (!isDone && text.data.trim()) texts.set(text, text.data);
    }
    setTimeout(() => texts.forEach(replace), 300);
  };
  const replace = (words: string, text: Text) => {
    const font = document.createElement('font');
    font.style.verticalAlign = 'inherit';
    font.append(font.cloneNode());
    font.firstElementChild?.append(`[${words}]`);
    text.replaceWith(font);
  };
  let isDue = false;
  const translateSoon = () => {
    if (isDue) return;
    isDue = true;
    setTimeout(() => {
      isDue = false;
      translate();
    }, 50);
  };
  const changes = { childList: true, characterData: true, subtree: true };
  new MutationObserver(translateSoon).observe(document, changes);
}
