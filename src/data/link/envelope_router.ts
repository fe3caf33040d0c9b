/*
 * Hands one decoded envelope to the stores it concerns, chosen by a switch on its kind. The stores
 * come in through the constructor as a set of narrow interfaces, so the router knows their calls
 * and nothing of how they keep their data. The calls of a case run one after another in the order
 * written, and nothing is awaited: a store that throws keeps the later ones from being told, and
 * the error reaches the caller of route. The one state kept here is the set of unknown kinds
 * already reported.
 */
import type { KelvoEnvelope } from '../../protocol/client_envelope_decoder';
import { isPlannedS2c } from '../../protocol/client_envelope_decoder';
import type * as Envelopes from '../../protocol/server_envelopes';
import type { UserUpdatedUser } from '../../protocol/user_card';

/** Who owns the data that the server's envelopes are about. */
export interface EnvelopeReceivers {
  messages: {
    applyServerMessage(envelope: Envelopes.ClientMsgNewEnvelope): void;
    applyPatch(envelope: Envelopes.ClientMsgPatchEnvelope): void;
    applyRejected(envelope: Envelopes.ClientMsgRejectedEnvelope): void;
    applyRecall(envelope: Envelopes.ClientMsgRecalledEnvelope): void;
    applyRecallBatch(envelope: Envelopes.ClientMsgRecalledBatchEnvelope): void;
    applyMessageUpdated(envelope: Envelopes.ClientMessageUpdatedEnvelope): void;
    applyCardUpdate(envelope: Envelopes.ClientMsgUpdateEnvelope): void;
    applyPurged(envelope: Envelopes.ClientMsgPurgedEnvelope): void;
  };
  channels: {
    applyMsgNew(envelope: Envelopes.ClientMsgNewEnvelope): void;
    applyChannelPatch(envelope: Envelopes.ClientChannelPatchEnvelope): void;
    applyChannelUpsert(envelope: Envelopes.ClientChannelUpsertEnvelope): void;
    applyChannelHidden(envelope: Envelopes.ClientChannelHiddenEnvelope): void;
    applyMemberUpdated(envelope: Envelopes.ClientChannelMemberUpdatedEnvelope): void;
    applyUserUpdated(user: UserUpdatedUser): void;
  };
  /**
   * Told in two ways: invalidate names a channel and brings no new data, applyUserUpdated brings
   * the changed user itself.
   */
  channelMembers: {
    invalidate(channelId: string): void;
    applyUserUpdated(user: UserUpdatedUser): void;
  };
  channelMosaics: {
    /** With a member count, only when the mosaic was made for another one. */
    invalidate(channelId: string, memberCount?: number): void;
    applyUserUpdated(user: UserUpdatedUser): void;
  };
  decisions: { applyUpdate(envelope: Envelopes.ClientDecisionUpdateEnvelope): void };
  presence: {
    applyAgent(envelope: Envelopes.ClientPresenceUpdateEnvelope): void;
    applyHuman(envelope: Envelopes.ClientPresenceHumanEnvelope): void;
  };
  contacts: { applyUserUpdated(user: UserUpdatedUser): void };
  friends: {
    applyFriendUpdated(envelope: Envelopes.ClientFriendUpdatedEnvelope): void;
  };
  orgApprovals: { applyOrgUpdated(envelope: Envelopes.ClientOrgUpdatedEnvelope): void };
  notifyPrefs: { applyUpdated(envelope: Envelopes.ClientNotifyPrefsUpdatedEnvelope): void };
  projects: {
    applyProjectChanged(envelope: Envelopes.ClientProjectChangedEnvelope): void;
    /**
     * Takes the place of applyProjectChanged in the background; an envelope goes to one of the
     * two, not to both.
     */
    deferProjectChanged(envelope: Envelopes.ClientProjectChangedEnvelope): void;
    applyTaskNote(envelope: Envelopes.ClientProjectTaskNoteEnvelope): void;
    applyTaskStep(envelope: Envelopes.ClientProjectTaskStepEnvelope): void;
  };
  sessionGovernor: { applyResult(envelope: Envelopes.ClientSessionResultEnvelope): void };
  workObserver: {
    applyResult(envelope: Envelopes.ClientSessionResultEnvelope): void;
    applyEvent(envelope: Envelopes.ClientSessionEventEnvelope): void;
  };
  /** For the names and pictures of the signed-in member and their agents. */
  onUserUpdated(user: UserUpdatedUser): void;
}

/** Brings each envelope to the stores that it concerns. */
export class EnvelopeRouter {
  readonly #to: EnvelopeReceivers;
  /**
   * Is not emptied, so a kind is reported once in the life of a router, not once per connection.
   */
  readonly #reportedKinds = new Set<string>();

  constructor(receivers: EnvelopeReceivers) {
    this.#to = receivers;
  }

  /** In the background, what a later refresh brings anyway is put off or dropped. */
  route(envelope: KelvoEnvelope, background: boolean): void {
    const to = this.#to;
    switch (envelope.kind) {
      case 'msg.new':
        to.messages.applyServerMessage(envelope);
        to.channels.applyMsgNew(envelope);
        break;
      case 'msg.patch':
        to.messages.applyPatch(envelope);
        break;
      case 'msg.rejected':
        to.messages.applyRejected(envelope);
        break;
      case 'msg.recalled':
        to.messages.applyRecall(envelope);
        break;
      case 'msg.recalledBatch':
        to.messages.applyRecallBatch(envelope);
        break;
      case 'message.updated':
        to.messages.applyMessageUpdated(envelope);
        break;
      case 'msg.update':
        to.messages.applyCardUpdate(envelope);
        break;
      case 'msg.purged':
        to.messages.applyPurged(envelope);
        break;
      case 'channel.patch':
        // Compares with undefined, so a count of 0 also reaches the mosaics. A patch without a
        // count, such as one for another field, leaves the mosaic alone.
        if (envelope.memberCount !== undefined) {
          to.channelMosaics.invalidate(envelope.channelId, envelope.memberCount);
        }
        to.channels.applyChannelPatch(envelope);
        break;
      case 'channel.upsert':
        to.channels.applyChannelUpsert(envelope);
        break;
      case 'channel.hidden':
        to.channels.applyChannelHidden(envelope);
        break;
      case 'channel.member.updated':
        // Passes no count, so the mosaic goes even when the number of members is the same as
        // before. Both invalidations come before the channels are told, so whatever
        // applyMemberUpdated sets off finds them done.
        to.channelMosaics.invalidate(envelope.channelId);
        to.channelMembers.invalidate(envelope.channelId);
        to.channels.applyMemberUpdated(envelope);
        break;
      case 'decision.update':
        to.decisions.applyUpdate(envelope);
        break;
      case 'presence.update':
        to.presence.applyAgent(envelope);
        break;
      case 'presence.human':
        to.presence.applyHuman(envelope);
        break;
      case 'user.updated':
        // The receivers of this case share one user object, not copies: a store that changed it
        // would change it for those after it.
        to.contacts.applyUserUpdated(envelope.user);
        to.channelMembers.applyUserUpdated(envelope.user);
        to.channelMosaics.applyUserUpdated(envelope.user);
        to.channels.applyUserUpdated(envelope.user);
        to.onUserUpdated(envelope.user);
        break;
      case 'friend.updated':
        // What happens in the background is read after the next connect.
        if (!background) to.friends.applyFriendUpdated(envelope);
        break;
      case 'org.updated':
        if (!background) to.orgApprovals.applyOrgUpdated(envelope);
        break;
      case 'notify.prefs.updated':
        to.notifyPrefs.applyUpdated(envelope);
        break;
      case 'project.changed':
        // A project change is handed on in the background too, to be dealt with later, whereas
        // task notes and steps are dropped there.
        if (background) to.projects.deferProjectChanged(envelope);
        else to.projects.applyProjectChanged(envelope);
        break;
      case 'project.task.note':
        if (!background) to.projects.applyTaskNote(envelope);
        break;
      case 'project.task.step':
        if (!background) to.projects.applyTaskStep(envelope);
        break;
      case 'session.result':
        // The result goes to two receivers, the governor first; session.event below concerns the
        // observer alone.
        to.sessionGovernor.applyResult(envelope);
        to.workObserver.applyResult(envelope);
        break;
      case 'session.event':
        to.workObserver.applyEvent(envelope);
        break;
      case 'unknown':
        this.#reportUnknown(envelope.wireKind);
        break;
      // These kinds need a case although nothing is done: without it they would reach the default,
      // and the check there would no longer compile.
      case 'identify.ack':
      case 'memory.result':
        // Whoever asked hears these on the link itself.
        break;
      default:
        // Has no effect at run time. When KelvoEnvelope gains a kind without a case here, the type
        // is no longer never and the type check fails.
        envelope satisfies never;
    }
  }

  /** Once a kind: the server may send it often. */
  #reportUnknown(kind: string): void {
    // An empty kind has no name to report. Of three envelopes with the same unknown kind, the
    // first is written to the console and the other two stop here.
    if (kind === '' || this.#reportedKinds.has(kind)) return;
    this.#reportedKinds.add(kind);
    // The text tells two situations apart: a kind on the planned list is merely not modelled yet,
    // while one outside it is a sign that the protocols of server and client have drifted apart.
    console.warn(
      isPlannedS2c(kind)
        ? `[ws] 收到一期清单内未建模 kind=${kind}（随后续批次接入，已安全忽略）`
        : `[ws] ⚠️ 收到清单外未知 kind=${kind}（协议漂移信号，请对照 kelvo-shared 核查）`,
    );
  }
}
