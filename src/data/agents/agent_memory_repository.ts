import { nowMs } from '../../core/time_stamp_util';
import { type MemoryCmdResult, memoryCmdResultOf } from '../../protocol/agent_admin';
import { clientMemoryCmdEnvelope } from '../../protocol/client_frames';
import type { ClientMemoryResultEnvelope } from '../../protocol/memory';
import { requestId } from '../../protocol/request_id';

type MemoryCmd = Omit<Parameters<typeof clientMemoryCmdEnvelope>[0], 'ts' | 'requestId'>;

/** Sends the frame; the answer is undefined when it did not leave, and a wait that is too long a `TimeoutError`. */
type SendMemoryCmd = (
  frame: ReturnType<typeof clientMemoryCmdEnvelope>,
  timeout: number,
) => Promise<ClientMemoryResultEnvelope | undefined>;

const answerTimeout = 20_000;
const pageLength = 50;
const noAnswer: MemoryCmdResult = {
  unsent: false,
  timedOut: false,
  ok: false,
  code: undefined,
  error: undefined,
  entries: [],
  diaryEntries: [],
  nextCursor: undefined,
};

/**
 * What an agent remembers. It lies on the agent's host, which the server asks over the live link; everything else of
 * an agent is read and changed through the REST client.
 */
export class AgentMemoryRepository {
  readonly #send: SendMemoryCmd;

  constructor(send: SendMemoryCmd) {
    this.#send = send;
  }

  /** Of everybody when `aboutUserId` is empty. */
  listMemory(
    agentId: string,
    { aboutUserId, cursor }: { aboutUserId?: string; cursor?: string } = {},
  ): Promise<MemoryCmdResult> {
    return this.#run({ action: 'list', agentId, aboutUserId, cursor, limit: pageLength });
  }

  listDiary(agentId: string, cursor?: string): Promise<MemoryCmdResult> {
    return this.#run({ action: 'diary', agentId, cursor, limit: pageLength });
  }

  deleteMemory(agentId: string, memoryId: string): Promise<MemoryCmdResult> {
    return this.#run({ action: 'delete', agentId, memoryId });
  }

  async #run(command: MemoryCmd): Promise<MemoryCmdResult> {
    const ts = nowMs();
    const id = requestId('mm-', ts, Math.random);
    const frame = clientMemoryCmdEnvelope({ ...command, ts, requestId: id });
    try {
      const answer = await this.#send(frame, answerTimeout);
      return answer ? memoryCmdResultOf(answer) : { ...noAnswer, unsent: true };
    } catch (error) {
      if (!(error instanceof DOMException && error.name === 'TimeoutError')) throw error;
      return { ...noAnswer, timedOut: true };
    }
  }
}
