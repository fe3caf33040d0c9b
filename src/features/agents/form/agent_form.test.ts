import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { AgentArchiveView } from '../../../protocol/agent_archive';
import { DeviceView } from '../../../protocol/device';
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
const failure = (status: number, error: string) => new KelvoApiError({ status, error });

function formFor(agent?: AgentArchiveView, texts = new Map<string, string>()) {
  const client = {
    listDevices: vi.fn(async () => [device('d1', 1)]),
    uploadFile: vi.fn(async () => ({ url: '/uploads/new.png' })),
  };
  const agents = { make: vi.fn(async () => old) };
  const save = vi.fn(async () => old);
  const cell = agent && { value: agent, save };
  const kept = {
    of: async (id: string) => texts.get(id),
    keep: (id: string, text: string) => void texts.set(id, text),
    forget: (id: string) => void texts.delete(id),
  };
  const close = vi.fn();
  const form = new AgentForm({ cell, memberId: 'u', client, agents, kept, close });
  return { form, client, agents, save, close, texts };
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
  const promptPage = new Map([['agent.agent_1.prompt', '还没保存']]);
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
