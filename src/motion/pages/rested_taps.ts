import { usePage } from './page_context';

/**
 * The `ref` of a list that changes something at one tap. It takes none that began before its page had come to rest:
 * nobody has chosen what only just came under the finger. Keys and screen readers choose at any time.
 */
export function useRestedTaps(): (list: HTMLElement | null) => (() => void) | undefined {
  const page = usePage();
  return (list) => {
    if (!list || !page) return;
    const { driver } = page;
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    let isEarly = driver.status !== 'completed';
    list.addEventListener(
      'pointerdown',
      () => {
        isEarly = driver.status !== 'completed';
      },
      options,
    );
    list.addEventListener(
      'click',
      (click) => {
        if (isEarly && click.detail > 0) click.stopPropagation();
      },
      options,
    );
    return () => ending.abort();
  };
}
