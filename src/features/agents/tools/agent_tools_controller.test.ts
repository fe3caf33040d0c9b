import { expect, onTestFinished, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { AgentArchiveView, type AgentPatch } from '../../../protocol/agent_archive';
import { AgentArchiveCell } from '../archive/agent_archive_cell';
import { type AgentToolGroup, advancedTools, basicTools, defaultTools } from './agent_tool_groups';
import { AgentToolsController, enabledTools } from './agent_tools_controller';

const agentWith = (allowedTools?: readonly string[], toolManaged?: string) =>
  AgentArchiveView.fromJson({
    id: 'agent',
    toolManaged,
    toolPolicy: allowedTools && { allowedTools },
  });

function toolOf(id: string): AgentToolGroup {
  const tool = [...basicTools, ...advancedTools].find((group) => group.id === id);
  if (!tool) throw new Error(`no tool ${id}`);
  return tool;
}

function open(agent?: AgentArchiveView, { agrees = true } = {}) {
  let stored = agent ?? agentWith();
  const switchElsewhere = (allowedTools: readonly string[]) => {
    stored = agentWith(allowedTools);
    return stored;
  };
  const save = vi.fn(async (_: string, { allowedTools = [] }: AgentPatch) =>
    switchElsewhere(allowedTools),
  );
  const load = vi.fn(async () => stored);
  const cell = new AgentArchiveCell('agent', { getAgentArchive: load, updateAgent: save });
  cell.value = agent;
  const controller = new AgentToolsController({ cell, confirm: async () => agrees });
  const toggle = (id: string) => controller.toggle(toolOf(id));
  const saved = () => save.mock.calls.map(([, { allowedTools }]) => allowedTools);
  const shown = () => [...enabledTools(cell.value ?? {}, controller.changes.value)];
  return { controller, cell, save, load, toggle, saved, shown, switchElsewhere };
}

test('the first switch makes the default set the agent’s own', async () => {
  const { toggle, saved, cell } = open(agentWith());
  expect(await toggle('codemode')).toEqual({ message: '已开启「代码执行模式」', failed: false });
  expect(saved()).toEqual([[...defaultTools, 'codemode']]);
  expect(cell.value?.allowedTools).toContain('codemode');
});

test('a tool goes with the one that it needs; tools that are not known here stay', async () => {
  const { toggle, saved } = open(agentWith(['new_tool', 'playwright_cdp', 'read', 'playwright']));
  const off = '已关闭「浏览器自动化」，「连接我的 Chrome」已一并关闭';
  expect(await toggle('playwright')).toEqual({ message: off, failed: false });
  expect(await toggle('playwright_cdp')).toEqual({
    message: '需先开启「浏览器自动化」',
    failed: false,
  });
  expect(await toggle('read')).toEqual({ message: '已关闭「读取文件」', failed: false });
  expect(saved()).toEqual([['new_tool', 'read'], ['new_tool']]);
});

test('what was forbidden on another device stays so', async () => {
  const { toggle, saved, switchElsewhere } = open(agentWith(['read', 'exec', 'playwright']));
  switchElsewhere(['read', 'playwright']);
  await toggle('read');
  expect(saved()).toEqual([['playwright']]);
});

test('what is risky is asked about first, and nothing else can be switched meanwhile', async () => {
  const refusing = open(agentWith([]), { agrees: false });
  expect(await refusing.toggle('web_private')).toBeUndefined();
  expect(await refusing.toggle('read')).toBeDefined();
  expect(refusing.saved()).toEqual([['read']]);

  const { toggle, saved } = open(agentWith([]));
  const [first, second] = await Promise.all([toggle('web_private'), toggle('read')]);
  expect([first?.message, second]).toEqual(['已开启「允许访问本机/内网」', undefined]);
  expect(saved()).toEqual([['web_private']]);
});

test('what is switched while another switch is being saved shows at once, and comes after it', async () => {
  const { toggle, save, saved, shown } = open(agentWith(['read', 'write', 'edit']));
  save.mockRejectedValueOnce(KelvoApiError.noReply());
  const outcomes = Promise.all([toggle('read'), toggle('write'), toggle('web'), toggle('web')]);
  expect(shown()).toEqual(['edit']);
  // Nothing takes the place of the failure.
  expect((await outcomes).map((outcome) => outcome?.failed)).toEqual([true, ...Array(3)]);
  const afterwards = ['read', 'edit'];
  expect(saved().slice(1)).toEqual([afterwards, [...afterwards, 'web'], afterwards]);
  expect(shown()).toEqual(afterwards);
});

test('a failure can be read before the next switch tells of its success, unless that is the same one', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { toggle, save } = open(agentWith([]));
  save.mockRejectedValueOnce(KelvoApiError.noReply());
  expect((await toggle('read'))?.failed).toBe(true);
  vi.setSystemTime(Date.now() + 1900);
  expect(await toggle('write')).toBeUndefined();
  expect((await toggle('read'))?.failed).toBe(false);
  vi.setSystemTime(Date.now() + 100);
  expect((await toggle('edit'))?.failed).toBe(false);
});

test.each([
  [400, ' 宿主不支持这个工具 ', '宿主不支持这个工具'],
  [400, 'HTTP 400', '没能保存，请稍后重试'],
  [502, '网关', '没能保存，请稍后重试'],
  [0, '网络', '没能保存，请稍后重试'],
])('a refused switch turns back (%s %s)', async (status, error, message) => {
  const { shown, toggle, save } = open(agentWith(['read']));
  save.mockRejectedValue(new KelvoApiError({ status, error }));
  const outcome = toggle('read');
  expect(shown()).toEqual([]);
  expect(await outcome).toEqual({ message, failed: true });
  expect(shown()).toEqual(['read']);
});

test('a switch that is on its way when the page closes still shows in the archive', async () => {
  const { controller, toggle, cell } = open(agentWith(['read']));
  const outcome = toggle('read');
  controller.dispose();
  await outcome;
  expect(cell.value?.allowedTools).toEqual([]);
});

test('an agent that is not there yet is loaded, one that is never', async () => {
  const { controller, load, cell } = open();
  load.mockRejectedValueOnce(KelvoApiError.noReply());
  await controller.load();
  expect(controller.missing.value).toBe('offline');
  load.mockRejectedValueOnce(new KelvoApiError({ status: 500, error: '' }));
  await controller.load();
  expect(controller.missing.value).toBe('failed');
  await controller.load();
  await controller.load();
  expect([cell.value?.id, load.mock.calls.length]).toEqual(['agent', 3]);
});

test('tools that the host manages cannot be switched here', async () => {
  const { toggle, saved } = open(agentWith(undefined, 'self'));
  expect(await toggle('read')).toBeUndefined();
  expect(saved()).toEqual([]);
});
