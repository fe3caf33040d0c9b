import { ChangeNotifier } from '../../core/notifier';
import type { MyNotifyPrefsView, NotifyPrefsPeer } from '../../protocol/notify_prefs';
import type { ClientNotifyPrefsUpdatedEnvelope } from '../../protocol/server_envelopes';
import { answerOnce } from '../answer_once';

export interface NotifyPrefsClient {
  getMyNotifyPrefs(): Promise<MyNotifyPrefsView>;
  updateMyNotifyHideDetail(hideDetail: boolean): Promise<MyNotifyPrefsView>;
  putNotifyHidePeer(peerId: string, hidden: boolean): Promise<NotifyPrefsPeer>;
}

interface Prefs {
  readonly hideDetail: boolean;
  readonly hiddenPeers: ReadonlySet<string>;
}

interface PrefsChange {
  readonly hideDetail?: boolean;
  readonly peer?: NotifyPrefsPeer;
}

/** In place of a peer's id, for `hideDetail`. */
const allPeers = '';

const defaults: Prefs = { hideDetail: false, hiddenPeers: new Set() };

/**
 * What the member's notifications show. A switch flips at once; neither a reload that was answered
 * before nor one that meets a write on its way flips it back.
 */
export class NotifyPrefsRepository extends ChangeNotifier {
  readonly #client: NotifyPrefsClient;
  #prefs = defaults;
  #refreshAgain = false;
  /** While a reload runs: what has changed since, of which its answer may not know. */
  #meanwhile?: PrefsChange[];
  #writingHideDetail = false;
  readonly #writingPeers = new Set<string>();
  /** What the live link told last of a switch since it was written here. */
  readonly #told = new Map<string, boolean>();
  /** Rises at the end of a sign-in: answers from before are dropped. */
  #signIn = 0;

  constructor(client: NotifyPrefsClient) {
    super();
    this.#client = client;
  }

  /** Notifications leave out what a message says. */
  get hideDetail(): boolean {
    return this.#prefs.hideDetail;
  }

  /** The same for the chat with one person or agent. */
  isPeerHidden(peerId: string): boolean {
    return this.#prefs.hiddenPeers.has(peerId);
  }

  /** Reads the preferences again, and once more if asked while it does; fails when the last time did. */
  async refresh(): Promise<void> {
    this.#refreshAgain = true;
    if (this.#meanwhile) return;
    const signIn = this.#signIn;
    while (this.#refreshAgain) {
      this.#refreshAgain = false;
      this.#meanwhile = [];
      try {
        const view = await this.#client.getMyNotifyPrefs();
        if (signIn !== this.#signIn) return;
        this.#takeView(view);
      } catch (error) {
        if (signIn !== this.#signIn) return;
        console.warn(`[notify-prefs] 取设置失败：${error}`);
        if (this.#refreshAgain) continue;
        this.#meanwhile = undefined;
        throw error;
      }
    }
    this.#meanwhile = undefined;
  }

  applyUpdated({ hideDetail, peer }: ClientNotifyPrefsUpdatedEnvelope): void {
    if (hideDetail !== undefined) this.#told.set(allPeers, hideDetail);
    if (peer) this.#told.set(peer.peerId, peer.hidden);
    this.#record({ hideDetail, peer });
    this.#change({ hideDetail, peer });
  }

  /** Fails with the server's error, the switch being back by then. */
  async setHideDetail(hideDetail: boolean): Promise<void> {
    if (this.#writingHideDetail) return;
    const signIn = this.#signIn;
    const old = this.#prefs.hideDetail;
    this.#writingHideDetail = true;
    this.#told.delete(allPeers);
    this.#change({ hideDetail });
    try {
      const view = await this.#answer(
        this.#client.updateMyNotifyHideDetail(hideDetail),
        { key: allPeers, wanted: hideDetail },
        (now) => now.hideDetail,
      );
      if (signIn !== this.#signIn) return;
      this.#writingHideDetail = false;
      if (!view) return this.#readBack();
      this.#record({ hideDetail: view.hideDetail });
      this.#takeView(view);
    } catch (error) {
      if (signIn === this.#signIn) {
        this.#writingHideDetail = false;
        if (this.hideDetail === hideDetail) this.#change({ hideDetail: old });
        this.#readBack();
      }
      throw error;
    }
  }

  /** Fails with the server's error, the switch being back by then. */
  async setPeerHidden(peerId: string, hidden: boolean): Promise<void> {
    if (this.#writingPeers.has(peerId)) return;
    const signIn = this.#signIn;
    const old = this.isPeerHidden(peerId);
    this.#writingPeers.add(peerId);
    this.#told.delete(peerId);
    this.#change({ peer: { peerId, hidden } });
    try {
      const peer = await this.#answer(
        this.#client.putNotifyHidePeer(peerId, hidden),
        { key: peerId, wanted: hidden },
        (now) => now.hiddenPeerIds.includes(peerId),
      );
      if (signIn !== this.#signIn) return;
      this.#writingPeers.delete(peerId);
      if (!peer) return this.#readBack();
      this.#record({ peer });
      this.#change({ peer });
    } catch (error) {
      if (signIn === this.#signIn) {
        this.#writingPeers.delete(peerId);
        if (this.isPeerHidden(peerId) === hidden) this.#change({ peer: { peerId, hidden: old } });
        this.#readBack();
      }
      throw error;
    }
  }

  clearOnLogout(): void {
    this.#signIn += 1;
    this.#meanwhile = undefined;
    this.#refreshAgain = false;
    this.#writingHideDetail = false;
    this.#writingPeers.clear();
    this.#told.clear();
    this.#set(defaults);
  }

  /**
   * None where it got lost, or where another device changed the same meanwhile: then only the server knows which change
   * came last.
   */
  async #answer<T>(
    writing: Promise<T>,
    { key, wanted }: { key: string; wanted: boolean },
    valueIn: (now: MyNotifyPrefsView) => boolean,
  ): Promise<T | undefined> {
    const answer = await answerOnce(writing, async () => {
      if (this.#told.get(key) === wanted) return false;
      return valueIn(await this.#client.getMyNotifyPrefs()) !== wanted;
    });
    return this.#told.get(key) === !wanted ? undefined : answer;
  }

  /** What failed may have been saved all the same, and what was saved been changed again. */
  #readBack(): void {
    this.refresh().catch(() => {});
  }

  #record(change: PrefsChange): void {
    this.#meanwhile?.push(change);
  }

  /** The server's answer, but for what is being written and what changed since it was asked. */
  #takeView(view: MyNotifyPrefsView): void {
    const hideDetail = this.#writingHideDetail ? this.hideDetail : view.hideDetail;
    let next: Prefs = { hideDetail, hiddenPeers: new Set(view.hiddenPeerIds) };
    for (const peerId of this.#writingPeers) {
      next = changed(next, { peer: { peerId, hidden: this.isPeerHidden(peerId) } });
    }
    this.#set((this.#meanwhile ?? []).reduce(changed, next));
  }

  #change(change: PrefsChange): void {
    this.#set(changed(this.#prefs, change));
  }

  #set(next: Prefs): void {
    const old = this.#prefs;
    this.#prefs = next;
    const isSame =
      next.hideDetail === old.hideDetail &&
      next.hiddenPeers.size === old.hiddenPeers.size &&
      [...next.hiddenPeers].every((peerId) => old.hiddenPeers.has(peerId));
    if (!isSame) this.notify();
  }
}

function changed({ hideDetail, hiddenPeers }: Prefs, change: PrefsChange): Prefs {
  const { peer } = change;
  const peers = new Set(hiddenPeers);
  if (peer?.hidden) peers.add(peer.peerId);
  else if (peer) peers.delete(peer.peerId);
  return { hideDetail: change.hideDetail ?? hideDetail, hiddenPeers: peers };
}
