/*
 * Checks where the shell controller sends a conversation or project on a phone and on a tablet.
 * `shellOn` builds a real controller over a fake setup, in which most calls are written to `calls`
 * as short strings, while the open pages and the pane's conversation are real notifiers. A test
 * acts on `shell` and then compares the order of `calls` and the values left behind. The last
 * cases change the window's form with a conversation already in the pane.
 */
import { expect, test, vi } from 'vitest';
import { ValueNotifier } from '../../core/notifier';
import type { PadChat } from '../chat_list/chat_list_controller';
import { HomeShellController } from './home_shell_controller';
import type { HomeTab } from './home_tabs';

const wei = { channelId: 'c1', title: '小薇' };

/**
 * Each flag stands for one thing that can hide the conversation: `covered` puts a page over the
 * whole shell, `beside` puts something before the pane's conversation, and `tab` may be the
 * projects.
 */
function shellOn({ pad = false, tab = 'messages' as HomeTab, covered = false, beside = false }) {
  const entries = new ValueNotifier<readonly unknown[]>(covered ? ['settings'] : []);
  const padChat = new ValueNotifier<PadChat | undefined>(undefined);
  const calls: string[] = [];
  const shell = new HomeShellController(
    {
      pages: {
        entries,
        popAll: () => {
          entries.value = [];
        },
      },
      padChat,
      isPadChatCovered: () => beside,
      uncoverPadChat: () => calls.push('uncover'),
      channels: {
        // Knows `c1` alone, so another id shows what happens to a conversation without a known
        // name: its title is empty.
        channelOf: (id) => (id === wei.channelId ? { name: wei.title } : undefined),
        clearMentioned: (id) => calls.push(`read mention ${id}`),
      },
      capture: (id) => calls.push(`capture ${id}`),
      pushChat: ({ channelId, title, locateMessageId }, { instant } = { instant: false }) => {
        const place = locateMessageId ? ` at ${locateMessageId}` : '';
        calls.push(`push ${channelId} ${title}${place}${instant ? ' at once' : ''}`);
        // Replaces the entries instead of adding to them, as the setup's `pushChat` promises that
        // what was open goes.
        entries.value = [channelId];
      },
      pushProject: ({ projectId, taskId }) => calls.push(`push ${projectId} ${taskId}`),
      projectBeside: { call: ({ projectId, taskId }) => calls.push(`call ${projectId} ${taskId}`) },
    },
    pad,
  );
  // Set directly and not through `tapTab`, so that no call is recorded and nothing scrolls before
  // the test begins.
  shell.tab.value = tab;
  return { shell, padChat, entries, calls };
}

test('a notification about a chat covers a phone, and comes into sight beside the list of a tablet', () => {
  const phone = shellOn({ tab: 'me', covered: true });
  phone.shell.openTarget({ channelId: 'c1' });
  // The mention is cleared before the page opens. `popAll` is not needed first on a phone, as
  // pushing a conversation replaces what was open.
  expect(phone.calls).toEqual(['read mention c1', 'push c1 小薇']);

  const pad = shellOn({ pad: true, tab: 'project', covered: true });
  pad.shell.openTarget({ channelId: 'unknown' });
  expect(pad.padChat.value).toMatchObject({ channelId: 'unknown', title: '', atNewest: true });
  // Projects leave no room for a conversation beside the list, so the controller has to leave
  // their tab for the pane to be seen.
  expect(pad.shell.tab.value).toBe('messages');
  expect(pad.entries.value).toEqual([]);
});

test('a notification about a task opens its project over a phone, and in the tab of a tablet', () => {
  const phone = shellOn({ covered: true });
  // With both a project and a conversation in the target, the project wins and `channelId` is
  // ignored.
  phone.shell.openTarget({ projectId: 'p1', taskId: 't1', channelId: 'c1' });
  expect(phone.entries.value).toEqual([]);
  expect(phone.calls).toEqual(['push p1 t1']);

  const pad = shellOn({ pad: true });
  pad.shell.openTarget({ projectId: 'p1', taskId: 't1' });
  expect(pad.calls).toEqual(['call p1 t1']);
});

test('on a tablet, a message that was found is shown in the chat, also when that is open', () => {
  const { shell, padChat, calls } = shellOn({ pad: true });
  shell.openChat(wei);
  shell.openChat({ ...wei, locateMessageId: 'm1' });
  expect(padChat.value).toMatchObject({ channelId: 'c1', locateMessageId: 'm1' });
  // The first `openChat` had no message to find and set 0. The second sets the current time, so
  // the value differs although the conversation is the same.
  expect(padChat.value?.locateSeq).toBeGreaterThan(0);
  expect(calls.filter((call) => call === 'uncover')).toHaveLength(2);
});

test('what is shared into a chat leaves only that chat over the messages', () => {
  const pad = shellOn({ pad: true, tab: 'me', covered: true });
  pad.shell.landShared('c1');
  expect(pad.shell.tab.value).toBe('messages');
  expect(pad.entries.value).toEqual([]);
  expect(pad.padChat.value?.channelId).toBe('c1');
});

test('the open tab, tapped again, first uncovers the shell and then scrolls up', () => {
  const { shell, entries } = shellOn({ covered: true });
  const scrolled = vi.fn();
  shell.scrollToTop.messages.listen(scrolled);
  // Index 0 is `messages`, already open. With a page over the shell this tap just closes it; with
  // nothing left to close, the next tap emits the scroll signal.
  shell.tapTab(0);
  expect(entries.value).toEqual([]);
  expect(scrolled).not.toHaveBeenCalled();
  shell.tapTab(0);
  expect(scrolled).toHaveBeenCalledOnce();
  shell.tapTab(3);
  expect(shell.tab.value).toBe('me');
  expect(scrolled).toHaveBeenCalledOnce();
});

test.each<[string, { tab?: HomeTab; covered?: boolean; beside?: boolean }, string[]]>([
  ['in sight goes on as a page', {}, ['capture c1', 'push c1 小薇 at once']],
  ['behind a project is closed', { tab: 'project' }, []],
  ['behind another page is closed', { covered: true }, []],
  ['behind settings is closed', { beside: true }, []],
])('a chat of the pane that is %s when the window becomes a phone', (_, place, expected) => {
  const { shell, padChat, calls } = shellOn({ pad: true, ...place });
  // By now the member may have scrolled away from the message that they had looked for.
  padChat.value = { ...wei, locateMessageId: 'm1', locateSeq: 1 };
  // The shell is a tablet already, so this returns early and the conversation must stay.
  shell.changeForm(true);
  expect(padChat.value).toBeDefined();
  shell.changeForm(false);
  expect(padChat.value).toBeUndefined();
  // The title is followed by no `at m1`, which shows that the message looked for was dropped.
  // `capture` must come before the push, since the page takes over what it kept.
  expect(calls).toEqual(expected);
});
