/*
 * Builds the one HomeShellController of the signed-in home and ties it to the rest of the app
 * while the component is mounted. The controller gets its surroundings as a set of callbacks and
 * values, and the effects then feed it or the chat list with outside events: a change of form,
 * expanded chats, calls for projects, the app's lifecycle, the date and opened notifications. Each
 * effect that subscribes or attaches an opener undoes that in its cleanup.
 */
import { useEffect, useLayoutEffect, useState } from 'react';
import { afterFrame } from '../../core/after_frame';
import { useProvider } from '../../core/use_provider';
import { useToday } from '../../core/use_today';
import * as PlatformProviders from '../../data/platform_providers';
import * as StartProviders from '../../data/start_providers';
import { usePageStack } from '../../motion/pages/page_context';
import { type AppLifecycleState, inBackground } from '../../platform/app_lifecycle';
import { chatHandover } from '../chat/model/chat_handover';
import { openChat } from '../chat/open';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { projectPages } from '../project/open';
import { projectBeside } from '../project/project_beside';
import { searchPane } from '../side_pane/search_pane';
import { sidePane } from '../side_pane/side_pane';
import { HomeShellController } from './home_shell_controller';

/** The state of the shell, for as long as one member is signed in. */
export function useHomeShell(pad: boolean): HomeShellController {
  const pages = usePageStack();
  const chats = useProvider(ChatListProviders.controller);
  const channels = useProvider(StartProviders.channelRepository);
  const handover = useProvider(chatHandover);
  const search = useProvider(searchPane);
  const side = useProvider(sidePane);
  const beside = useProvider(projectBeside);
  // Built once, from the values of the first render. A later change of `pad` doesn't rebuild it
  // but arrives through changeForm below.
  const [shell] = useState(
    () =>
      new HomeShellController(
        {
          pages,
          padChat: chats.selected,
          // Either pane is enough to cover the chat, so uncovering has to close both.
          isPadChatCovered: () => Boolean(search.request.value || side.page.value),
          uncoverPadChat: () => {
            search.close();
            side.close();
          },
          channels,
          capture: (channelId) => handover.capture(channelId),
          pushChat: (chat, options) => {
            // Noted before the chat opens, and closed only once it is there. The filter spares the
            // page that openChat returned, should it be among them already.
            const others = pages.entries.value;
            const page = openChat(pages, chat, options);
            pages.close(others.filter((other) => other !== page));
          },
          pushProject: (place) => projectPages.project(pages, place),
          projectBeside: beside,
        },
        pad,
      ),
  );
  useLayoutEffect(() => shell.changeForm(pad), [shell, pad]);
  useEffect(() => handover.attachHomeShell(shell.onExpandToChat), [handover, shell]);
  useEffect(() => {
    const stop = beside.called.listen(shell.showProjects);
    return () => {
      stop();
      beside.selected.value = undefined;
    };
  }, [beside, shell]);

  const { state: lifecycle } = useProvider(PlatformProviders.lifecycle);
  // The present state is told first, since the subscription is there for the changes. On cleanup
  // the listener goes first, so that no lifecycle change can undo the reset to foreground that
  // follows.
  useEffect(() => {
    const tell = (state: AppLifecycleState) => chats.setForeground(!inBackground(state));
    tell(lifecycle.value);
    const stop = lifecycle.listen(tell);
    return () => {
      stop();
      chats.setForeground(true);
      chats.selected.value = undefined;
      side.close();
    };
  }, [lifecycle, chats, side]);
  const today = useToday();
  useEffect(() => chats.setToday(today), [chats, today]);

  const push = useProvider(StartProviders.pushManager);
  useEffect(() => {
    // A notification that launched the app is opened now, over a shell that can be seen.
    const cancel = afterFrame(() => push.attachOpener(shell.openTarget));
    // If the frame hasn't come yet, cancelling keeps the opener from being attached after the
    // shell has gone.
    return () => {
      cancel();
      push.detachOpener();
    };
  }, [push, shell]);
  return shell;
}
