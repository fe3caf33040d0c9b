import { asMap, intOr } from '../../core/wire_json';
import type { Message, MessageCardView } from '../../protocol/message';
import { applyMissionCardPatch } from '../../protocol/mission_card_patch';
import type { ClientMsgUpdateEnvelope } from '../../protocol/server_envelopes';

interface CardUpdatesSetup {
  /** A copy of the message, if it is held anywhere. */
  find: (channelId: string, messageId: string) => Message | undefined;
  /** Gives every copy of the message this card. */
  put: (channelId: string, messageId: string, cardPayload: unknown) => void;
  fetchCard: (messageId: string, signal: AbortSignal) => Promise<MessageCardView>;
}

interface CardFetch {
  /** The newest version that was announced. */
  wanted: number;
  readonly controller: AbortController;
}

/**
 * Keeps cards at the newest version that the server announced: by its patch or whole card, and by
 * fetching the card when a patch does not fit.
 */
export class CardUpdates {
  readonly #setup: CardUpdatesSetup;
  readonly #fetches = new Map<string, CardFetch>();

  constructor(setup: CardUpdatesSetup) {
    this.#setup = setup;
  }

  apply(update: ClientMsgUpdateEnvelope): void {
    const { channelId, messageId, version } = update;
    const held = this.#setup.find(channelId, messageId);
    if (!held || versionOf(held) >= version) return;
    const card = nextCard(held, update);
    if (card !== undefined) {
      this.#setup.put(channelId, messageId, card);
      return;
    }
    const running = this.#fetches.get(messageId);
    if (running) running.wanted = Math.max(running.wanted, version);
    else void this.#fetch(channelId, messageId, version);
  }

  clear(): void {
    for (const { controller } of this.#fetches.values()) controller.abort();
    this.#fetches.clear();
  }

  async #fetch(channelId: string, messageId: string, version: number): Promise<void> {
    const fetch: CardFetch = { wanted: version, controller: new AbortController() };
    const { signal } = fetch.controller;
    this.#fetches.set(messageId, fetch);
    let asked: number;
    do {
      asked = fetch.wanted;
      // Without an answer the card stays as it is until its next update.
      const view = await this.#setup.fetchCard(messageId, signal).catch(() => undefined);
      if (signal.aborted) return;
      const held = this.#setup.find(channelId, messageId);
      if (!held) break;
      const reached = Math.max(versionOf(held), view?.version ?? 0);
      if (view && view.version > versionOf(held)) {
        this.#setup.put(channelId, messageId, view.cardPayload);
      }
      if (reached >= fetch.wanted) break;
    } while (fetch.wanted > asked);
    this.#fetches.delete(messageId);
  }
}

/** The card after the update; undefined when it must be fetched. */
function nextCard(held: Message, { cardPatch, cardPayload, version }: ClientMsgUpdateEnvelope) {
  if (!cardPatch) return cardPayload ?? undefined;
  const card = asMap(held.cardPayload);
  if (!card || versionOf(held) !== cardPatch.baseVersion) return undefined;
  return applyMissionCardPatch(cardPatch, card, version);
}

function versionOf({ cardPayload }: Message): number {
  return intOr(asMap(cardPayload)?.version, 0);
}
