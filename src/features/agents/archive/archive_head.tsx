/*
 * Draws the top of an agent's archive: avatar, name, account, presence and the person answerable
 * for it. The presence is worked out from the archive together with the live status, and feeds
 * both the text line and, for others than the owner, the dot on the avatar. For the owner the
 * avatar is a button that leads through picking and cropping to the controller's saving. The same
 * plain avatar is drawn in both cases, the owner's only being wrapped.
 */
import { glyphOf } from '../../../core/glyph_util';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { FadeOverSwap, TextSwap } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import type { AgentArchiveView } from '../../../protocol/agent_archive';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import { KelvoChatAvatar } from '../../../widgets/chat_row/chat_avatar';
import { ChatAvatarImage } from '../../../widgets/chat_row/chat_avatar_image';
import type { ChatPresenceDot } from '../../../widgets/chat_row/chat_row_vm';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useBarHeading } from '../../../widgets/pages/contacts_nav_scaffold';
import { usePickAndCrop } from '../../avatar_crop/open';
import { PresenceLine } from '../../profile/profile_hero';
import { AgentBusyVeil } from '../agent_busy_veil';
import type { AgentArchiveController } from './agent_archive_controller';
import { agentPresence } from './agent_presence';
import styles from './archive_head.module.css';
import { useOutcomeToast } from './use_outcome_toast';

/**
 * Shared by the avatar and by the veil that lies over it while a picture is saved; with two
 * different values the veil's corners would not match.
 */
const corner = 26.4;

/** Who the agent is, whose, and whether it is there. */
export function ArchiveHead({
  controller,
  agent,
  isOwner,
}: {
  controller: AgentArchiveController;
  agent: AgentArchiveView;
  isOwner: boolean;
}) {
  const { id, name, account, owner } = agent;
  const repository = useProvider(DataProviders.presenceRepository);
  // Read again whenever the repository tells of a change, so the line and the dot follow the live
  // status without the archive being loaded again.
  const status = useRead(repository.changes, () => repository.agentStatusOf(id));
  // The owner's view also takes the archive's hosting switch into account: when it is off, the
  // agent shows as disabled whatever the live status says.
  const presence = agentPresence(agent, status, isOwner);
  // The owner's avatar gets no dot, and the presence line below tells the state instead. The
  // account and origin lines drop out when their texts are empty. In the origin line, a space
  // stands before the closing words only if there is no account, since the full-width bracket
  // already brings its own gap.
  return (
    <div className={styles.head}>
      {isOwner ? (
        <OwnAvatar controller={controller} agent={agent} />
      ) : (
        <ArchiveAvatar agent={agent} dot={presence.dot} />
      )}
      <div ref={useBarHeading()} className={styles.name}>
        <h2>
          <TextSwap text={name} />
        </h2>
        <KelvoTag label="Agent" size="large" />
      </div>
      {account && <TextSwap text={`@${account}`} className={styles.account} />}
      <PresenceLine presence={presence} />
      {owner.name && (
        <div className={styles.origin}>
          <KelvoLineIcon kind="shield" size={14} />
          <span className={styles.maker}>
            由 <b>@{owner.name}</b>
            {owner.account && `（@${owner.account}）`}
            {owner.account ? '创建并负责' : ' 创建并负责'}
          </span>
        </div>
      )}
    </div>
  );
}

function ArchiveAvatar({
  agent: { id, name, avatar },
  dot,
}: {
  agent: AgentArchiveView;
  dot?: ChatPresenceDot;
}) {
  const cache = useProvider(DataProviders.attachmentCache);
  // The accent comes from the id, so renaming the agent does not recolour it; the glyph comes from
  // the name, with "?" when that yields none. The picture lies over them and is keyed by its
  // avatar value, so a new one fades over the old, and an agent without one shows the glyph.
  return (
    <KelvoChatAvatar
      kind="agent"
      accent={accentOf(id, true)}
      glyph={glyphOf(name) || '?'}
      size={88}
      glyphSize={36}
      cornerRadius={corner}
      dot={dot}
      dotSize={20}
      dotRing={3}
      image={
        <FadeOverSwap swapKey={avatar} className={styles.picture}>
          {avatar && <ChatAvatarImage cache={cache} avatar={avatar} />}
        </FadeOverSwap>
      }
    />
  );
}

/** Its owner can give the agent another one. */
function OwnAvatar({
  controller,
  agent,
}: {
  controller: AgentArchiveController;
  agent: AgentArchiveView;
}) {
  const { avatarBusy } = controller;
  // Drives the veil only. Whether a tap is accepted is asked of avatarBusy.busy at the moment of
  // the tap.
  const busy = useValue(avatarBusy);
  const pickAndCrop = usePickAndCrop();
  const tell = useOutcomeToast();
  const isShown = useIsShown();
  const change = async () => {
    // Checked before the picker opens, so that the member does not choose and crop a picture while
    // another is still being saved.
    if (avatarBusy.busy) return;
    const picture = await pickAndCrop('square');
    // Picking can take long and may end without a picture. Nothing is saved then, nor when this
    // page is no longer shown by the time the crop is finished.
    if (picture && isShown()) tell(await controller.saveAvatar(picture));
  };
  return (
    <Pressable
      kind="object"
      className={styles.own}
      aria-label="更换头像"
      onClick={() => void change()}
    >
      <ArchiveAvatar agent={agent} />
      <AgentBusyVeil busy={busy} radius={corner} spinnerSize={22} />
      <span className={styles.camera}>
        <KelvoLineIcon kind="camera" size={16} />
      </span>
    </Pressable>
  );
}
