import { createElement, type FunctionComponent } from 'react';
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { usePageStack } from '../../motion/pages/page_context';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { sidePane } from './side_pane';

/**
 * Opens a page that the tab leads to: on tablets beside it, under the name `id`. Resolves once the member has left it.
 */
export function useOpenFromTab() {
  const { pad } = useOverlayFrame();
  const stack = usePageStack();
  const pane = useProvider(sidePane);
  return <Props extends object>(
    id: string,
    page: FunctionComponent<Props>,
    props: Props,
    { outlastsFolding = false } = {},
  ): Promise<void> => {
    const build = () => createElement(page, props);
    return pad ? pane.open(id, build, outlastsFolding) : stack.push(MotionRoutes.push(build));
  };
}

/** Whether the page stands beside the tab; never on phones. */
export function useIsPageBeside(id: string): boolean {
  const { page } = useProvider(sidePane);
  return useRead(page, (page) => page.value?.id === id);
}

/** The same for a chat, by any of its ids that are known. */
export function useIsChatBeside(channelIds: () => readonly (string | undefined)[]): boolean {
  const { page } = useProvider(sidePane);
  const { selected } = useProvider(ChatListProviders.controller);
  const isOpen = useRead(
    selected,
    (selected) => selected.value !== undefined && channelIds().includes(selected.value.channelId),
  );
  const isCovered = useRead(page, (page) => page.value !== undefined);
  return isOpen && !isCovered;
}
