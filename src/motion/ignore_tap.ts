/** The finger that is down now has done its part: lifting it is no tap on what lies under it by then. */
export function ignoreTap(): void {
  const over = new AbortController();
  const options = { capture: true, signal: over.signal };
  window.addEventListener('pointerdown', () => over.abort(), options);
  window.addEventListener(
    'click',
    (event) => {
      event.stopPropagation();
      over.abort();
    },
    options,
  );
}
