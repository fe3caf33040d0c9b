import { type ReactNode, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { ValueNotifier } from '../core/notifier';
import { override, ProviderContainer } from '../core/providers';
import { authBootstrap } from '../data/data_providers';
import { ChatReplyInputSheet } from '../features/chat/replies/reply_input_sheet';
import { ProjectAnswerDraft } from '../features/project/needs_me/answer_draft';
import { ProjectAnswerFace } from '../features/project/needs_me/project_answer_face';
import { NewTaskFields } from '../features/project/new_task/new_task_fields';
import { NewTaskForm } from '../features/project/new_task/new_task_form';
import { FootField } from '../features/project/task/act/foot_field';
import { ChatSearch } from '../features/search/model/chat_search';
import { SearchField } from '../features/search/model/search_field';
import { ShareSearchBox } from '../features/share_in/share_search_box';
import { MeFormRow } from '../widgets/forms/form_row';
import { enterGoesOn } from '../widgets/keyboard/form_keyboard';
import { showOverlayApp } from '../widgets/overlays/overlay_test_app';

const act = vi.fn();
const never = () => new Promise<never>(() => {});

beforeEach(() => act.mockClear());

function Row() {
  const [text, setText] = useState('');
  return <MeFormRow label="名称" flagged={false} value={text} onValue={setText} onDone={act} />;
}

const search = new ChatSearch({
  calls: { globalSearch: never, searchChannelMessages: never },
  memberId: () => 'me',
});
const newTask = new NewTaskForm({
  projectId: 'p',
  entries: new ValueNotifier({}),
  repository: { createProjectTask: never, pageOpenTasks: never, cachedHome: () => undefined },
  onCreated: () => {},
});

const fields: Readonly<Record<string, ReactNode>> = {
  'a form with a next field': (
    <form onKeyDown={enterGoesOn}>
      <input enterKeyHint="next" />
      <input />
    </form>
  ),
  'a row of a form': <Row />,
  'a new task': (
    <NewTaskFields
      form={newTask}
      titleField={{ current: null }}
      onPickAssignee={() => {}}
      onSubmit={act}
    />
  ),
  "an answer in a task's foot": (
    <FootField text={new ValueNotifier('')} label="回答" hint="" onEnter={act} data-testid="foot" />
  ),
  'an answer above the board': (
    <ProjectAnswerFace
      draft={new ProjectAnswerDraft()}
      question=""
      options={undefined}
      open
      onSend={act}
    />
  ),
  'an answer in a chat': (
    <ChatReplyInputSheet
      agentName="阿启"
      context=""
      question=""
      begun={async () => undefined}
      onChange={() => {}}
      submit={act}
      onClose={() => {}}
    />
  ),
  'the search': <input ref={new SearchField(search).attach} />,
  'the search for a chat to share with': <ShareSearchBox onType={() => {}} onFocus={() => {}} />,
};

test.each(Object.entries(fields))(
  'while a word is open, Enter chooses it for an input method, and else does its work: %s',
  async (_, view) => {
    const container = new ProviderContainer([override(authBootstrap, undefined)]);
    const { screen } = await showOverlayApp(view, container);
    const field = screen.getByRole('textbox').first().element() as HTMLInputElement;
    const isDone = () => act.mock.calls.length > 0 || document.activeElement !== field;
    const press = (windowsVirtualKeyCode: number) =>
      cdp().send('Input.dispatchKeyEvent', {
        type: 'rawKeyDown',
        key: 'Enter',
        windowsVirtualKeyCode,
      });
    field.focus();
    await cdp().send('Input.imeSetComposition', {
      text: 'beta',
      selectionStart: 4,
      selectionEnd: 4,
    });
    await press(229);
    expect([field.value, isDone()]).toEqual(['beta', false]);
    await press(13);
    expect([field.value, isDone()]).toEqual(['beta', true]);
  },
);
