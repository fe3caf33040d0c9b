/*
 * Checks through `MessageRepository` how a card moves from version to version. An update is either
 * applied directly, which leaves `server.asked` empty, or leads to a fetch that the test answers
 * or fails by hand. Every test starts from the card of version 3 that `setUp` puts in the chat and
 * in its preview.
 */
import { expect, test } from 'vitest';
import { asMap } from '../../core/wire_json';
import { ClientMsgNewEnvelope, ClientMsgUpdateEnvelope } from '../../protocol/server_envelopes';
import { message, StandInCalls, StandInPreviews, settled } from '../testing/message_stand_ins';
import { MessageRepository } from './message_repository';

/** A chat with a mission card of version 3 and the one task "a". */
function setUp() {
  const previews = new StandInPreviews();
  const server = new StandInCalls();
  const repository = new MessageRepository(previews, server.calls);
  const card = message('card', 1, { cardPayload: cardOf(3, 'a') });
  repository.applyServerMessage(ClientMsgNewEnvelope.of({ channelId: 'c', message: card }));
  previews.last.set('c', card);
  const update = (values: object) =>
    repository.applyCardUpdate(
      ClientMsgUpdateEnvelope.fromJson({ channelId: 'c', messageId: 'card', ...values }),
    );
  const shown = () => repository.messagesOf('c')[0]?.cardPayload;
  return { repository, previews, server, update, shown };
}

const cardOf = (version: number, ...taskIds: string[]) => ({
  version,
  tasks: taskIds.map((taskId) => ({ taskId })),
});

test('a card takes a newer whole card or a patch that fits, in the preview too', () => {
  const { previews, server, update, shown } = setUp();
  // Not newer than the held version 3, so its content is ignored.
  update({ version: 3, cardPayload: cardOf(3, 'stale') });
  expect(shown()).toEqual(cardOf(3, 'a'));
  update({ version: 4, cardPayload: cardOf(4, 'b') });
  // The base version 4 is the one now held, so row "c" joins "b" without a fetch.
  update({ version: 5, cardPatch: { baseVersion: 4, rows: [{ taskId: 'c' }] } });
  expect(shown()).toEqual(cardOf(5, 'b', 'c'));
  expect(previews.last.get('c')?.cardPayload).toEqual(cardOf(5, 'b', 'c'));
  expect(server.asked).toEqual([]);
});

test('a patch that does not fit has the card fetched, until it is as new as announced', async () => {
  const { server, update, shown } = setUp();
  const misfit = (version: number) => update({ version, cardPatch: { baseVersion: version - 1 } });
  misfit(5);
  // The fetch for 5 is still running, so this only raises the wanted version to 7 and sends no
  // second request.
  misfit(7);
  expect(server.asked).toHaveLength(1);
  // 6 is stored, but is below the wanted 7, so the loop asks once more.
  await server.next().answer({ version: 6, cardPayload: cardOf(6, 'b') });
  expect(asMap(shown())?.version).toBe(6);
  await server.next().answer({ version: 7, cardPayload: cardOf(7, 'b') });
  expect(asMap(shown())?.version).toBe(7);
  expect(server.asked).toEqual([]);
});

test('a failed fetch leaves the card for the next update; a sign-out ends it', async () => {
  const { repository, server, update, shown } = setUp();
  update({ version: 5 });
  // The failed fetch is forgotten, which lets version 6 start a new one.
  await server.next().fail();
  expect(shown()).toEqual(cardOf(3, 'a'));
  update({ version: 6 });
  const fetch = server.next();
  repository.clearOnLogout();
  expect(fetch.args).toMatchObject(['card', { aborted: true }]);
  // The signal is aborted by now, so this late answer is dropped before it is stored.
  await fetch.answer({ version: 6, cardPayload: cardOf(6, 'b') });
  await settled();
  expect(repository.messagesOf('c')).toEqual([]);
});
