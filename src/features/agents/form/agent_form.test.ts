import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { testAnswer } from '../../../core/testing/test_answer';
import { testKeptEdits } from '../../../data/testing/test_kept_edits';
import { AgentArchiveView } from '../../../protocol/agent_archive';
import { DeviceView } from '../../../protocol/device';
import { PlatformModelPublicView } from '../../../protocol/model';
import type { ModelThinkingCaps } from '../../../protocol/thinking_caps';
import type { ModelPickerGroupVm } from '../../models/picker/model_picker_groups';
import { AgentForm } from './agent_form';

const old = AgentArchiveView.fromJson({
  id: 'agent_1',
  name: '阿启',
  avatar: '/uploads/old.png',
  thinkingLevel: 'high',
  modelRef: 'm1',
  modelState: 'ok',
  modelReasoning: true,
});
const device = (deviceId: string, lastSeenAt: number, online = true) =>
  DeviceView.fromJson({ deviceId, lastSeenAt, online });
const offered = (id: string) => PlatformModelPublicView.of({ id, name: id });
const failure = (status: number, error: string) => new KelvoApiError({ status, error });

const uploads = new Map();

function formFor(agent?: AgentArchiveView, texts = new Map<string, string>()) {
  const client = {
    listDevices: vi.fn(async () => [device('d1', 1)]),
    uploadFile: vi.fn(async () => ({ url: '/uploads/new.png' })),
    listPlatformModels: vi.fn(async () => [offered('m2'), offered('m3')]),
    listProviders: async () => [],
    listMySharedModels: async () => [],
  };
  const agents = { make: vi.fn(async () => old) };
  const save = vi.fn(async () => old);
  const cell = agent && { value: agent, save };
  const kept = testKeptEdits(texts);
  const close = vi.fn();
  const isSignedIn = vi.fn(() => true);
  const form = new AgentForm({
    cell,
    memberId: 'u',
    isSignedIn,
    client,
    agents,
    kept,
    uploads,
    close,
  });
  return { form, client, agents, save, close, texts, isSignedIn };
}

function pick(form: AgentForm, ref: string, thinkingCaps?: ModelThinkingCaps) {
  const row = { ref, name: ref, subtitle: '我的密钥', thinkingCaps };
  const group: ModelPickerGroupVm = { kind: 'mine', title: '个人', rows: [row] };
  form.pickModel(row, group);
}

test('a new agent needs a name, then a model; what is typed waits until the server has it', async () => {
  const { form, agents, close, texts } = formFor();
  form.enter('name', '  ');
  form.enter('prompt', ' 先想清楚 ');
  await form.submit();
  expect(form.state.value).toMatchObject({ lacksName: true, lacksModel: false });
  form.enter('name', ' 小测 ');
  await form.submit();
  expect(form.state.value).toMatchObject({ lacksName: false, lacksModel: true });
  pick(form, 'm2');
  expect(form.state.value.lacksModel).toBe(false);

  const failures = [
    [failure(409, '名字被占用'), '名字被占用'],
    [failure(502, 'HTTP 502'), '创建没有完成，请稍后重试'],
    [new Error(), '创建没有完成，请稍后重试'],
  ] as const;
  for (const [error, text] of failures) {
    agents.make.mockRejectedValueOnce(error);
    await form.submit();
    expect(form.state.value).toMatchObject({ serverError: text, submitting: false });
  }
  // Another form, after a reload for example.
  const again = formFor(undefined, texts);
  await again.form.start();
  expect(again.form.state.value).toMatchObject({ name: ' 小测 ', prompt: ' 先想清楚 ' });
  // The server may have made it: it is to be the same that is sent again.
  await again.form.submit();
  expect(again.agents.make.mock.calls).toEqual([agents.make.mock.lastCall]);

  await form.submit();
  expect(agents.make).toHaveBeenLastCalledWith({
    name: '小测',
    prompt: '先想清楚',
    modelRef: 'm2',
    thinkingLevel: 'high',
  });
  expect(close).toHaveBeenCalledExactlyOnceWith('Agent「阿启」已创建');
  expect(texts.size).toBe(0);
});

test('the device is chosen only where several are online: the latest, unless the member picks one', async () => {
  const sent = async (devices: DeviceView[], picked?: string) => {
    const { form, client, agents } = formFor();
    client.listDevices.mockResolvedValue(devices);
    await form.start();
    if (picked) form.pickDevice(picked);
    form.enter('name', '小测');
    pick(form, 'm2');
    await form.submit();
    const [agent] = agents.make.mock.lastCall as unknown as [{ deviceId?: string }];
    return agent.deviceId;
  };
  expect(await sent([device('d1', 1), device('off', 9, false)])).toBeUndefined();
  expect(await sent([device('d1', 1), device('d2', 3), device('d3', 3)])).toBe('d2');
  expect(await sent([device('d1', 1), device('d2', 3)], 'd1')).toBe('d1');
});

test('only what is another is saved; without a change the form just closes', async () => {
  const promptPage = new Map([['agent.agent_1.prompt', '=还没保存']]);
  const { form, client, save, close } = formFor(old, promptPage);
  await form.start();
  expect(client.listDevices).not.toHaveBeenCalled();
  pick(form, 'm1');
  form.enter('name', ' 阿启 ');
  await form.submit();
  expect(save).not.toHaveBeenCalled();
  expect(close).toHaveBeenCalledExactlyOnceWith();

  await form.uploadAvatar(new Blob());
  await form.submit();
  expect(save).toHaveBeenCalledExactlyOnceWith({
    avatar: '/uploads/new.png',
  });
  expect(close).toHaveBeenLastCalledWith('已保存');
  expect(promptPage.size).toBe(1);
});

test('a model that cannot think as hard brings another level and says so, until a level is picked', () => {
  const { form } = formFor(old);
  pick(form, 'm2', { reasoning: false, levelMap: undefined });
  expect(form.state.value).toMatchObject({
    thinkingLevel: 'off',
    thinkingLevels: ['off'],
    thinkingNote: '所选模型不支持 深度思考，已换成 不思考',
  });
  pick(form, 'm2');
  expect(form.state.value.thinkingNote).toBeDefined();
  pick(form, 'm3');
  expect(form.state.value).toMatchObject({ thinkingLevel: 'off', thinkingNote: undefined });
  expect(form.state.value.thinkingLevels).toHaveLength(7);
});

test('what was chosen for a new agent waits until there is one; what is gone by then is chosen again', async () => {
  const { form, texts } = formFor();
  await form.start();
  form.pickThinking('low');
  pick(form, 'm2');
  form.pickDevice('d2');
  const uploaded = form.uploadAvatar(new Blob());
  // The form is closed before the picture has arrived.
  form.dispose();
  await uploaded;

  const next = formFor(undefined, texts);
  next.client.listDevices.mockResolvedValue([device('d1', 9), device('d2', 1)]);
  await next.form.start();
  const chosen = { avatar: '/uploads/new.png', thinkingLevel: 'low', deviceId: 'd2' };
  expect(next.form.state.value).toMatchObject({ ...chosen, model: { modelRef: 'm2' } });
  const upload = testAnswer<{ url: string }>();
  next.client.uploadFile.mockReturnValueOnce(upload.promise);
  void next.form.uploadAvatar(new Blob());
  next.form.dispose();

  const later = formFor(undefined, texts);
  later.client.listPlatformModels.mockResolvedValue([offered('m3')]);
  await later.form.start();
  const left = { ...chosen, deviceId: 'd1', model: undefined, modelGone: true };
  expect(later.form.state.value).toMatchObject({ ...left, uploading: true });
  // The picture that was on its way is for whichever form is open when it arrives.
  upload.resolve({ url: '/uploads/late.png' });
  await vi.waitFor(() => expect(later.form.state.value.uploading).toBe(false));
  later.form.enter('name', '小测');
  pick(later.form, 'm3');
  // A notification leads away from the form while the agent is being made.
  const sent = later.form.submit();
  later.form.dispose();
  await sent;
  expect(later.agents.make).toHaveBeenCalledWith(
    expect.objectContaining({ avatar: '/uploads/late.png', modelRef: 'm3' }),
  );
  expect(texts.size).toBe(0);
});

test('nothing is kept for the next member', async () => {
  const { form, texts, isSignedIn } = formFor();
  const uploaded = form.uploadAvatar(new Blob());
  form.dispose();
  isSignedIn.mockReturnValue(false);
  await uploaded;
  expect(texts.size).toBe(0);
});

test.each<[string, boolean, (form: AgentForm) => unknown]>([
  ['nothing', false, () => {}],
  ['another name', true, (form) => form.enter('name', '小测')],
  ['space around the name', false, (form) => form.enter('name', ' 阿启 ')],
  ['a picture on its way', true, (form) => void form.uploadAvatar(new Blob())],
  ['another level', true, (form) => form.pickThinking('low')],
  [
    'another model, and the old one again',
    false,
    (form) => {
      pick(form, 'm2');
      pick(form, 'm1');
    },
  ],
])('whether %s is at stake: %s, and it waits where nobody asked', async (_, isAtStake, change) => {
  const { form, texts } = formFor(old);
  change(form);
  expect(form.isAtStake).toBe(isAtStake);
  await Promise.resolve();
  const next = formFor(old, texts);
  next.client.listPlatformModels.mockResolvedValue([offered('m1')]);
  await next.form.start();
  expect(next.form.isAtStake).toBe(isAtStake);
  // Another device was faster: nothing is written over.
  const changed = { ...old, name: '新名', thinkingLevel: 'off' };
  const outdated = formFor(changed, texts);
  await outdated.form.start();
  expect(outdated.form.isAtStake).toBe(false);

  const fresh = formFor();
  change(fresh.form);
  expect(fresh.form.isAtStake).toBe(false);
});

test('the form waits for a picture on its way; one that fails gives way to the one before', async () => {
  const { form, client } = formFor();
  await form.uploadAvatar(new Blob());
  const { chosenPicture } = form.state.value;
  client.uploadFile.mockRejectedValueOnce(failure(413, 'HTTP 413'));
  const told = form.uploadAvatar(new Blob());
  expect(form.state.value.chosenPicture).not.toBe(chosenPicture);
  void form.submit();
  expect(form.state.value).toMatchObject({ waitsForAvatar: true, lacksName: false });
  expect(await told).toBe('请求没有被服务器接受，请稍后重试。');
  const after = { chosenPicture, avatar: '/uploads/new.png', waitsForAvatar: false };
  expect(form.state.value).toMatchObject(after);
});

test('an agent without its model must be given another one, unless its host sees to that', () => {
  const without = { ...old.model, modelState: 'missing' };
  const state = (model: typeof without) => formFor({ ...old, model }).form.state.value;
  expect(state(without)).toMatchObject({ model: undefined, modelGone: true });
  expect(state({ ...without, modelManaged: 'self' })).toMatchObject({ modelGone: false });
});
