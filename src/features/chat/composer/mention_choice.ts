import { ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import type { ChannelMemberSearch } from '../../../data/channels/channel_member_search';
import * as MentionRule from '../../../data/messages/mention_rule';
import type { ChannelMemberLite } from '../../../protocol/channel_member';
import type { PickedMention } from './kept_drafts';
import type { MessageInput } from './message_input';

export type MentionCandidate = MentionRule.MentionCandidate<ChannelMemberLite>;

export interface MentionOffer {
  readonly query: string;
  readonly candidates: readonly MentionCandidate[];
}

interface MentionChoiceSetup {
  readonly input: MessageInput;
  readonly isGroup: () => boolean;
  readonly memberId: () => string | undefined;
  readonly openSearch: () => ChannelMemberSearch;
  readonly onPicked: (mention: PickedMention) => void;
}

/** In groups: whom the member may mean by the mention that they are typing. */
export class MentionChoice {
  /** Undefined while no mention is being typed. */
  readonly offer = new ValueNotifier<MentionOffer | undefined>(undefined, sameValue);
  readonly #setup: MentionChoiceSetup;
  #search?: ChannelMemberSearch;
  /** Where the mention stands in the text. */
  #place = { start: 0, end: 0 };

  constructor(setup: MentionChoiceSetup) {
    this.#setup = setup;
    setup.input.edits.listen(() => this.#refresh());
  }

  pick({ id, member }: MentionCandidate): void {
    if (!this.offer.value) return;
    const { input, onPicked } = this.#setup;
    const { start, end } = this.#place;
    const name = member?.name ?? MentionRule.everyoneName;
    const { text, cursor } = MentionRule.insertPick({ start, end, name, text: input.text.value });
    onPicked({ name, id });
    input.type(text.slice(start, cursor), start, end);
  }

  /** Loads further members, if there are any. */
  more(): void {
    void this.#search?.more();
  }

  hide(): void {
    this.#search?.pause();
    this.offer.value = undefined;
  }

  end(): void {
    this.hide();
    this.#search?.dispose();
    this.#search = undefined;
  }

  #refresh(): void {
    const { input, isGroup, memberId } = this.#setup;
    const end = input.caret;
    const typed =
      input.attached && isGroup()
        ? MentionRule.querySegment(input.text.value.slice(0, end))
        : undefined;
    if (!typed) {
      this.hide();
      return;
    }
    const { start, query } = typed;
    this.#place = { start, end };
    this.#search ??= this.#openSearch();
    this.#search.ask(query);
    const others = MentionRule.candidates(this.#search.items, memberId());
    const candidates = MentionRule.matches(query, others);
    // Until the answer is there, the old list is better than an empty one.
    if (candidates.length > 0 || this.#search.settled) this.offer.value = { query, candidates };
  }

  #openSearch(): ChannelMemberSearch {
    const search = this.#setup.openSearch();
    search.listen(() => this.#refresh());
    return search;
  }
}
