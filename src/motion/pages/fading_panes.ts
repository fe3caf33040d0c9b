import { createContext, type RefObject, useContext, useLayoutEffect } from 'react';
import { ChangeNotifier } from '../../core/notifier';

/**
 * The panes on a page. One that is the whole page, such as an alert, fades in the page's place: a pane that
 * blurs what is behind it must carry the opacity itself, since on any element around it opacity cuts the blur
 * off.
 */
export class FadingPanes extends ChangeNotifier {
  readonly #panes = new Set<HTMLElement>();

  get panes(): readonly HTMLElement[] {
    return [...this.#panes];
  }

  add(pane: HTMLElement): () => void {
    this.#panes.add(pane);
    this.notify();
    return () => {
      this.#panes.delete(pane);
      this.notify();
    };
  }
}

/** Undefined inside a pane, where all fades with it. */
export const FadingPanesContext = createContext<FadingPanes | undefined>(undefined);

/** Lets the element fade in place of the page that it is on. */
export function useFadingPane(pane: RefObject<HTMLElement | null>): void {
  const fading = useContext(FadingPanesContext);
  useLayoutEffect(() => {
    if (pane.current) return fading?.add(pane.current);
  }, [pane, fading]);
}
