import {
  type Listenable,
  type Unsubscribe,
  type ValueListenable,
  ValueNotifier,
} from '../../../core/notifier';
import type { FriendGroup } from '../../../data/people/friend_group';
import type { FriendWindowDelta } from '../../../data/people/friend_window';
import { type AppLifecycleState, inBackground } from '../../../platform/app_lifecycle';
import type { GuideAgentLite } from '../../../protocol/guide_agent';
import type { OrgSummaryLite } from '../../../protocol/organisation';
import type { UserCard } from '../../../protocol/user_card';
import type { ContactsListModel } from './contact_group_rule';
import * as ContactGroupRule from './contact_group_rule';

interface Sources {
  readonly contacts: {
    readonly changes: Listenable;
    readonly loaded: boolean;
    readonly orgs: readonly OrgSummaryLite[];
    readonly myAgents: readonly GuideAgentLite[];
    readonly hasMoreAgents: boolean;
    readonly friendWindow: {
      readonly groups: readonly FriendGroup[];
      takeDelta(): FriendWindowDelta | undefined;
      want(groupIndex: number, rowIndex: number): void;
    };
  };
  readonly myAgents: { readonly guides: readonly GuideAgentLite[] };
  readonly lifecycle: ValueListenable<AppLifecycleState>;
}

export interface ShownContacts extends ContactsListModel {
  /** Friends who have just been added. */
  readonly fresh: ReadonlySet<string>;
}

/** Between the start of the list and the organisations: the title, and the row of new friends. */
export const headHeight = 50 + ContactGroupRule.rowHeight;
/** Friends are asked for when they are this far below the screen. */
const lookAhead = 250;
const nobody: ReadonlySet<string> = new Set();

/** What the contacts tab shows, kept up to date while the app can be seen. */
export class ContactsList {
  readonly shown: ValueNotifier<ShownContacts>;
  /** Friends who come and go are seen to do so. */
  animates = true;
  readonly #sources: Sources;
  readonly #stops: readonly Unsubscribe[];
  readonly #ghosts = new Map<string, Map<number, UserCard>>();
  /** Something changed while nobody could see it. */
  #stale = false;

  constructor(sources: Sources) {
    this.#sources = sources;
    const { contacts, lifecycle } = sources;
    // What changed before the tab was opened is not seen to change.
    contacts.friendWindow.takeDelta();
    this.shown = new ValueNotifier({ ...this.#model(), fresh: nobody });
    this.#stops = [
      contacts.changes.listen(() => this.#update()),
      lifecycle.listen(() => {
        if (this.#stale) this.#update();
      }),
    ];
  }

  dispose(): void {
    for (const stop of this.#stops) stop();
    this.shown.dispose();
  }

  /** The removed friend's row has left the screen, or was never on it. */
  ghostGone(userId: string): void {
    this.#forgetGhosts(new Set([userId]));
    this.shown.value = { ...this.shown.value, ...this.#model() };
  }

  /** The new friends have been shown as such. */
  settle(): void {
    if (this.shown.value.fresh.size > 0) this.shown.value = { ...this.shown.value, fresh: nobody };
  }

  /** Has the friends loaded that can be seen, or soon will be, when the list is scrolled to `offset`. */
  want(offset: number, viewHeight: number): void {
    const { contacts } = this.#sources;
    if (!contacts.loaded) return;
    const { rowHeight, headerHeight } = ContactGroupRule;
    const model = this.shown.value;
    const bottom = offset + viewHeight + lookAhead;
    let top = headHeight + ContactGroupRule.letterOffsetOf(model, model.groups[0]?.letter ?? '');
    for (const group of model.groups) {
      if (bottom <= top) return;
      const rows = ContactGroupRule.rowCountOf(group);
      const rowsTop = top + headerHeight;
      top = rowsTop + rows * rowHeight;
      if (offset >= top || rows === 0 || group.groupIndex < 0) continue;
      const seen = Math.ceil((Math.min(bottom, top) - rowsTop) / rowHeight);
      const last = Math.min(Math.max(seen - 1, 0), rows - 1);
      const { friendIndex } = ContactGroupRule.slotAt(group, last);
      contacts.friendWindow.want(group.groupIndex, Math.max(friendIndex, 0));
    }
  }

  /** The letter whose friends are at the top of the screen; none above the first. */
  letterAt(offset: number): string | undefined {
    const model = this.shown.value;
    return model.groups.findLast(
      ({ letter }) => headHeight + ContactGroupRule.letterOffsetOf(model, letter) <= offset + 1,
    )?.letter;
  }

  #update(): void {
    this.#stale = inBackground(this.#sources.lifecycle.value);
    if (this.#stale) return;
    const delta = this.#sources.contacts.friendWindow.takeDelta();
    const seen = this.animates ? delta : undefined;
    if (delta) this.#forgetGhosts(delta.added);
    for (const { letter, index, card } of seen?.removed ?? []) {
      const ghosts = this.#ghosts.get(letter) ?? new Map<number, UserCard>();
      this.#ghosts.set(letter, ghosts.set(index, card));
    }
    this.shown.value = { ...this.#model(), fresh: seen?.added ?? this.shown.value.fresh };
  }

  #forgetGhosts(userIds: ReadonlySet<string>): void {
    for (const [letter, ghosts] of this.#ghosts) {
      for (const [slot, { id }] of ghosts) if (userIds.has(id)) ghosts.delete(slot);
      if (ghosts.size === 0) this.#ghosts.delete(letter);
    }
  }

  #model(): ContactsListModel {
    const { contacts, myAgents } = this.#sources;
    return ContactGroupRule.build({
      friendGroups: contacts.friendWindow.groups,
      myAgents: contacts.myAgents,
      orgs: contacts.orgs,
      guides: myAgents.guides,
      agentsHaveMore: contacts.hasMoreAgents,
      ghosts: this.#ghosts,
    });
  }
}
