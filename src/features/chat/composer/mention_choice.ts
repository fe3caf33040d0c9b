import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import type { ChannelMemberDirectory } from '../../../data/channels/channel_member_directory';
import { ChannelMemberSearch } from '../../../data/channels/channel_member_search';
import * as MentionRule from '../../../data/messages/mention_rule';
import type { ChannelMemberLite } from '../../../protocol/channel_member';
import type { PickedMention } from './kept_drafts';
import type { MessageInput } from './message_input';

export type MentionCandidate = MentionRule.MentionCandidate<ChannelMemberLite>;

export interface MentionOffer {
  readonly query: string;
  /** In the order of the list. */
  readonly candidates: readonly MentionCandidate[];
  /** The one that Enter takes. */
  readonly markedId: string | undefined;
}

interface MentionChoiceSetup {
  readonly input: MessageInput;
  readonly isGroup: () => boolean;
  readonly memberId: () => string | undefined;
  readonly channelId: string;
  readonly members: ChannelMemberDirectory;
  readonly onPicked: (mention: PickedMention) => void;
}

/** In groups: whom the member may mean by the mention that they are typing. */
export class MentionChoice {
  /** Undefined while no mention is being typed. */
  readonly offer = new ValueNotifier<MentionOffer | undefined>(undefined, sameValue);
  readonly #setup: MentionChoiceSetup;
  #search?: ChannelMemberSearch;
  #stopFollowing?: Unsubscribe;
  /** The mention up to the caret. */
  #typed?: MentionRule.MentionQuerySegment & { readonly end: number };
  /** Where a mention begins for which the member has closed the list. */
  #declined?: number;
  /** What Enter was to do, until it is known whom the words may mean. */
  #onKnown?: () => void;

  constructor(setup: MentionChoiceSetup) {
    this.#setup = setup;
    setup.input.edits.listen(() => this.#refresh());
    setup.input.composing.listen(() => this.#refresh());
  }

  pick({ id, member }: MentionCandidate): void {
    if (!this.#typed) return;
    const { input, onPicked } = this.#setup;
    const { start, end } = this.#typed;
    const name = member?.name ?? MentionRule.everyoneName;
    const { text, cursor } = MentionRule.insertPick({ start, end, name, text: input.text.value });
    onPicked({ name, id });
    input.type(text.slice(start, cursor), start, end);
  }

  /** Takes the marked one; `otherwise` runs where the words mean nobody. */
  enter(otherwise: () => void): void {
    // A list from before the last letters offers nobody whom these mean.
    const marked = this.offer.value?.query === this.#typed?.query ? this.#marked : undefined;
    if (this.#typed && !this.#search?.settled) this.#onKnown = () => this.enter(otherwise);
    else if (marked) this.pick(marked);
    else otherwise();
  }

  /** The other keys that a list has, while it is open. */
  onKeyDown(event: Pick<KeyboardEvent, 'key' | 'preventDefault'>): void {
    if (!this.offer.value) return;
    if (event.key === 'Escape') {
      this.#declined = this.#typed?.start;
      this.hide();
    } else if (!this.#marked) return;
    else if (event.key === 'Tab') this.enter(() => {});
    else if (event.key === 'ArrowDown') this.#mark(1);
    else if (event.key === 'ArrowUp') this.#mark(-1);
    else return;
    event.preventDefault();
  }

  /** Loads further members, if there are any. */
  more(): void {
    void this.#search?.more();
  }

  hide(): void {
    this.#search?.pause();
    this.#typed = this.#onKnown = undefined;
    this.offer.value = undefined;
  }

  end(): void {
    this.hide();
    this.#stopFollowing?.();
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
    if (typed?.start !== this.#declined) this.#declined = undefined;
    if (!typed || typed.start === this.#declined) {
      this.hide();
      return;
    }
    const { query } = typed;
    if (!sameValue(this.#typed, { ...typed, end })) this.#onKnown = undefined;
    this.#typed = { ...typed, end };
    this.#search ??= this.#openSearch();
    this.#search.ask(query);
    const members = [...this.#agentsFor(query), ...this.#search.items];
    const others = MentionRule.candidates(members, memberId());
    const candidates = inListOrder(MentionRule.matches(query, others));
    const { settled } = this.#search;
    // Until the answer is there, the old list is better than an empty one, or one that offers only everyone. So it is until
    // a word is chosen: its pinyin finds nobody.
    const isBetter = input.composing.value
      ? settled && candidates.length > 0
      : settled || candidates.some(({ member }) => member);
    if (isBetter) {
      const markedId = this.offer.value?.query === query ? this.#marked?.id : undefined;
      const isThere = candidates.some(({ id }) => id === markedId);
      this.offer.value = { query, candidates, markedId: isThere ? markedId : firstOf(candidates) };
    }
    if (!settled) return;
    const onKnown = this.#onKnown;
    this.#onKnown = undefined;
    onKnown?.();
  }

  get #marked(): MentionCandidate | undefined {
    const { candidates, markedId } = this.offer.value ?? {};
    return candidates?.find(({ id }) => id === markedId);
  }

  #mark(step: 1 | -1): void {
    const offer = this.offer.value;
    if (!offer) return;
    const { candidates, markedId } = offer;
    const index = candidates.findIndex(({ id }) => id === markedId) + step;
    this.offer.value = { ...offer, markedId: candidates.at(index % candidates.length)?.id };
  }

  /** Those that a search of a large group would show only some pages further down. */
  #agentsFor(query: string): readonly ChannelMemberLite[] {
    const { channelId, members } = this.#setup;
    const found = new Set(this.#search?.items.map(({ id }) => id));
    const wanted = query.toLowerCase();
    return (members.agentsOf(channelId) ?? []).filter(
      ({ id, name }) => !found.has(id) && name.toLowerCase().includes(wanted),
    );
  }

  #openSearch(): ChannelMemberSearch {
    const { channelId, members } = this.#setup;
    const search = new ChannelMemberSearch(members, channelId);
    search.listen(() => this.#refresh());
    // Its agents may become known later.
    this.#stopFollowing = members.changes.listen((id) => {
      if (id === channelId) this.#refresh();
    });
    return search;
  }
}

/** Everyone, then the agents, then the people. */
function inListOrder(candidates: readonly MentionCandidate[]): readonly MentionCandidate[] {
  const place = ({ member }: MentionCandidate) =>
    !member ? 0 : member.memberType === 'agent' ? 1 : 2;
  return candidates.toSorted((a, b) => place(a) - place(b));
}

/** Everyone is disturbed only on purpose. */
function firstOf(candidates: readonly MentionCandidate[]): string | undefined {
  return (candidates.find(({ member }) => member) ?? candidates[0])?.id;
}
