import { createContext, useContext, useEffect, useEffectEvent, useState } from 'react';
import type { PageEntry, PageStack } from './page_stack';

export const PageStackContext = createContext<PageStack | undefined>(undefined);
export const RootStackContext = createContext<PageStack | undefined>(undefined);
export const PageEntryContext = createContext<PageEntry | undefined>(undefined);
export const PageShownContext = createContext<() => boolean>(() => true);

/** The stack that the view is in: on a tablet that may be the one of its pane. */
export function usePageStack(): PageStack {
  return present(useContext(PageStackContext));
}

/** The stack over the whole screen, where sheets, alerts and menus belong. */
export function useRootStack(): PageStack {
  return present(useContext(RootStackContext));
}

/** A stack for a pane that has pages of its own; they are closed when the pane goes. */
export function usePaneStack(): PageStack {
  const outer = usePageStack();
  const [stack] = useState(() => outer.forPane());
  useEffect(() => () => stack.popAll(), [stack]);
  return stack;
}

/** The pushed page that the view is on; undefined on the root view. */
export function usePage<T = unknown>(): PageEntry<T> | undefined {
  return useContext(PageEntryContext) as PageEntry<T> | undefined;
}

/** Tells, after a wait, whether the page is still there that the view was on; the view itself may be gone. */
export function useIsPageShown(): () => boolean {
  return useContext(PageShownContext);
}

/**
 * Keeps the page that the view is on from being left while `canPop` is false. Without `onRefused` nothing leads out of it
 * then, as while it is sending something.
 */
export function usePopGuard(canPop: boolean, onRefused?: () => void): void {
  const page = usePage();
  const guard = useEffectEvent(() => canPop);
  const refused = useEffectEvent(() => onRefused?.());
  const leadsOut = onRefused !== undefined;
  useEffect(
    () => page?.guard({ canPop: () => guard(), onRefused: leadsOut ? () => refused() : undefined }),
    [page, leadsOut],
  );
}

function present(stack: PageStack | undefined): PageStack {
  if (!stack) throw new Error('no PageStackView around a view that opens pages');
  return stack;
}
