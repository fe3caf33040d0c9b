/*
 * Tests the prompt controller against a fake client with one stored record and a store of kept
 * edits backed by a plain map. Each test opens a controller through one helper, writes to its
 * edit, commits or disposes, and checks the phase, mode, save state and calls to the client.
 * Passing the map of one controller to the next plays a member who leaves the page and comes back.
 * Time is faked, so states that expire are reached by advancing the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { KeptEdits } from '../../../data/kept_edits';
import { AgentArchiveView, type AgentPatch } from '../../../protocol/agent_archive';
import { AgentArchiveCell } from '../archive/agent_archive_cell';
import { AgentPromptController } from './agent_prompt_controller';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The default owner is the memberId that open() hands to the controller; any other owner makes the
 * member a stranger.
 */
const agentWith = (prompt: string, owner = 'me') =>
  AgentArchiveView.fromJson({ id: 'a', prompt, owner: { id: owner } });

/**
 * What the archive page already knows and what the server has are separate: they are the same by
 * default, and an unknown record still exists on the server as '旧的'.
 */
function open(
  known: AgentArchiveView | undefined,
  { stored = known ?? agentWith('旧的'), texts = new Map<string, string>() } = {},
) {
  const client = {
    getAgentArchive: vi.fn(async () => stored),
    updateAgent: vi.fn(async (_: string, { prompt = '' }: AgentPatch) => {
      // Reassigned, so that later reads by getAgentArchive see what was saved.
      stored = agentWith(prompt);
      return stored;
    }),
  };
  // Changes the server's record only; the cell goes on holding the earlier one.
  const saveElsewhere = (prompt: string) => {
    stored = agentWith(prompt);
  };
  const kept = new KeptEdits({
    // An empty text stands for no edit, so it deletes the entry, and texts.size counts the edits
    // that are kept.
    put: (id, text) => void (text ? texts.set(id, text) : texts.delete(id)),
    // Gives a copy, so later puts don't change what was loaded.
    load: async () => new Map(texts),
    clearOnLogout: async () => {},
  });
  const cell = new AgentArchiveCell('a', client);
  // Has to be set before the controller is made, since the first test expects it to be ready
  // without a start.
  cell.value = known;
  const setup = { memberId: 'me', cell, kept };
  return { controller: new AgentPromptController(setup), client, cell, texts, saveElsewhere };
}

test('the archive’s record shows at once; a missing one is asked for, and only the owner gets in', async () => {
  const own = open(agentWith('旧的'));
  expect(own.controller.phase.value).toBe('ready');
  await own.controller.start();
  expect(own.client.getAgentArchive).not.toHaveBeenCalled();

  const other = open(undefined, { stored: agentWith('', 'you') });
  // Only the first request fails. The second gets the record, whose owner is 'you', and so the
  // phase goes from failed to denied.
  other.client.getAgentArchive.mockRejectedValueOnce(new Error());
  await other.controller.start();
  expect(other.controller.phase.value).toBe('failed');
  await other.controller.load();
  expect(other.controller.phase.value).toBe('denied');
});

test.each([
  ['  \n', 'edit'],
  ['旧的\n', 'preview'],
])('the prompt %j opens in %s mode, with nothing to save', async (prompt, mode) => {
  const { controller, client } = open(agentWith(prompt));
  expect(controller.mode.value).toBe(mode);
  // Adds nothing but blanks at the end, which must not count as a change.
  controller.edit.write(`${prompt}  `);
  await controller.commit();
  expect(controller.nothingToSave.value).toBe(true);
  // The notice is cleared by a timer, and 2400 ms are enough for it to run out.
  vi.advanceTimersByTime(2400);
  expect(controller.nothingToSave.value).toBe(false);
  expect(client.updateAgent).not.toHaveBeenCalled();
});

test('a saved prompt shows in the archive, and in the preview unless the member writes on', async () => {
  const { controller, cell, client, texts } = open(agentWith(''));
  controller.edit.write(' 新的\n');
  // The edit is kept at once, with no timer advanced.
  expect(texts.size).toBe(1);
  const saving = controller.commit();
  // Checked before anything is awaited: commit() has to set the state synchronously.
  expect(controller.save.value).toBe('saving');
  // The second commit comes while the first is under way and must not send another update.
  await Promise.all([saving, controller.commit()]);
  expect(client.updateAgent).toHaveBeenCalledExactlyOnceWith('a', { prompt: '新的' });
  // The field takes over the trimmed text too: ' 新的\n' has become '新的', and the kept edit is gone.
  expect([cell.value?.prompt, controller.edit.text.value, texts.size]).toEqual(['新的', '新的', 0]);
  vi.advanceTimersByTime(1600);
  expect([controller.save.value, controller.mode.value]).toEqual(['idle', 'preview']);

  controller.switchMode('edit');
  controller.edit.write('更新的');
  await controller.commit();
  // Written after the save but before the 1600 ms are over, so the switch to the preview must not
  // happen.
  controller.edit.write('更新的，还没写完');
  vi.advanceTimersByTime(1600);
  expect([controller.mode.value, controller.edit.dirty.value]).toEqual(['edit', true]);
});

// Only a 400 with words of its own is passed on, trimmed. A bare 'HTTP 400' says nothing to the
// member, and the text of a 503 is not used either.
test.each([
  [400, ' 太长了 ', '太长了'],
  [400, 'HTTP 400', '保存没有完成，请稍后重试'],
  [503, '维护中', '保存没有完成，请稍后重试'],
])('a refusal with %i and %j is told as %j', async (status, error, told) => {
  const { controller, client } = open(agentWith('旧的'));
  controller.edit.write('新的');
  client.updateAgent.mockRejectedValueOnce(new KelvoApiError({ status, error }));
  expect(await controller.commit()).toBe(told);
  // After a refusal the text is still there and the state is idle, so the member can try again.
  expect([controller.edit.text.value, controller.save.value]).toEqual(['新的', 'idle']);
});

test('what was not saved is there again, until the member throws it away or the server has it', async () => {
  const first = open(agentWith('旧的'));
  first.controller.edit.write('新的');
  first.controller.dispose();

  const { texts } = first;
  // No record is known here, so start() has to fetch it before the kept text can be compared with
  // it.
  const { controller } = open(undefined, { texts });
  await controller.start();
  expect([controller.edit.text.value, controller.mode.value]).toEqual(['新的', 'edit']);
  // Gets its own copy of the map, because this controller drops the edit that the server already
  // has, while the other one still needs it below.
  const reached = open(agentWith('新的'), { texts: new Map(texts) });
  await reached.controller.start();
  expect([reached.controller.mode.value, reached.texts.size]).toEqual(['preview', 0]);

  controller.discard();
  expect([controller.edit.text.value, controller.edit.dirty.value]).toEqual(['旧的', false]);
  expect([controller.mode.value, texts.size]).toEqual(['preview', 0]);
});

test('an old edit is offered beside what was saved since', async () => {
  const first = open(agentWith('旧的'));
  first.controller.edit.write('我写的');
  first.controller.dispose();
  // The edit was begun on '旧的', but the record now says '别处写的', so the kept text may not simply
  // take the field.
  const { controller } = open(agentWith('别处写的'), { texts: first.texts });
  await controller.start();
  expect([controller.edit.other.value, controller.mode.value]).toEqual(['我写的', 'edit']);
});

test('a prompt that the member has not seen is replaced only once they have been offered it', async () => {
  const { controller, client, saveElsewhere } = open(agentWith('旧的'));
  controller.edit.write('我写的');
  saveElsewhere('别处写的');
  // No failure is told, yet nothing is sent: the commit has found a prompt on the server that
  // differs from the one the edit began with.
  expect(await controller.commit()).toBeUndefined();
  expect(client.updateAgent).not.toHaveBeenCalled();
  expect([controller.edit.text.value, controller.edit.other.value]).toEqual(['我写的', '别处写的']);
  // The other text has now been offered, so committing again is a decision to replace it.
  await controller.commit();
  expect(client.updateAgent).toHaveBeenCalledExactlyOnceWith('a', { prompt: '我写的' });
  expect([controller.save.value, controller.edit.other.value]).toEqual(['saved', undefined]);
});

// The expected values are what commit() tells, the prompt on the server and the number of kept
// edits.
test.each([
  ['is saved all the same', '旧的', [undefined, '我写的', 0]],
  [
    'is kept where somebody else was faster, which is told',
    '别处写的',
    ['保存没有完成，请稍后重试', '别处写的', 1],
  ],
])('a prompt whose page is left at once %s', async (_, there, expected) => {
  const { controller, client, texts, saveElsewhere } = open(agentWith('旧的'));
  controller.edit.write('我写的');
  saveElsewhere(there);
  const committing = controller.commit();
  // Disposed while the commit is still running. Nobody is left to be offered another text, so a
  // conflict ends as a failure and the edit stays kept.
  controller.dispose();
  const told = await committing;
  expect([told, (await client.getAgentArchive()).prompt, texts.size]).toEqual(expected);
});

test('a prompt that was saved when the network went is taken as saved at the next try', async () => {
  const { controller, client, saveElsewhere } = open(agentWith('旧的'));
  controller.edit.write('我写的');
  // The write reaches the server, but its reply is lost and so is the next read, so the first
  // commit can't know that it succeeded.
  client.updateAgent.mockImplementationOnce(async (_, { prompt = '' }) => {
    saveElsewhere(prompt);
    client.getAgentArchive.mockRejectedValueOnce(KelvoApiError.noReply());
    throw KelvoApiError.noReply();
  });
  expect(await controller.commit()).toBe('保存没有完成，请稍后重试');
  // Now the server can be read and already has this very text, which counts as saved without a
  // second update.
  expect(await controller.commit()).toBeUndefined();
  expect(client.updateAgent).toHaveBeenCalledTimes(1);
  expect([controller.save.value, controller.edit.dirty.value]).toEqual(['saved', false]);
});
