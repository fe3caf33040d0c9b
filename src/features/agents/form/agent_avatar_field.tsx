import { useIsShown } from '../../../core/use_is_shown';
import { useBusyGrace } from '../../../motion/busy_grace';
import { FadeOverSwap } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import type { AgentArchiveView } from '../../../protocol/agent_archive';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useReports } from '../../../widgets/overlays/use_reports';
import { usePickAndCrop } from '../../avatar_crop/open';
import { AgentBusyVeil } from '../agent_busy_veil';
import styles from './agent_avatar_field.module.css';
import type { AgentForm, AgentFormState } from './agent_form';

const corner = 26.4;

/** The agent's picture; the member can choose another one. */
export function AgentAvatarField({
  form,
  state,
  agent,
}: {
  form: AgentForm;
  state: AgentFormState;
  agent: AgentArchiveView | undefined;
}) {
  const { avatar, chosenPicture, uploading } = state;
  const pickAndCrop = usePickAndCrop();
  const reports = useReports();
  const isShown = useIsShown();
  const busy = useBusyGrace(uploading);
  const change = async () => {
    if (uploading) return;
    const picture = await pickAndCrop('square');
    if (!picture || !isShown()) return;
    const failure = await form.uploadAvatar(picture);
    if (failure) reports.failed(failure);
  };
  const label = agent || avatar || chosenPicture ? '更换头像…' : '上传头像（可选）…';
  return (
    <Pressable
      type="button"
      kind="object"
      className={styles.field}
      aria-label={label}
      onClick={() => void change()}
    >
      <span className={styles.frame}>
        <FadeOverSwap swapKey={chosenPicture ?? avatar ?? ''}>
          {chosenPicture ? (
            <img className={styles.picture} src={chosenPicture} alt="" draggable={false} />
          ) : (
            <AgentPicture agent={agent} avatar={avatar} />
          )}
        </FadeOverSwap>
        <AgentBusyVeil busy={busy} radius={26} spinnerSize={20} label="正在上传头像…" />
      </span>
      <span className={styles.label}>{label}</span>
    </Pressable>
  );
}

function AgentPicture({
  agent,
  avatar,
}: {
  agent: AgentArchiveView | undefined;
  avatar: string | undefined;
}) {
  if (!agent && !avatar) {
    return (
      <span className={`${styles.picture} ${styles.none}`}>
        <KelvoLineIcon kind="camera" size={26} />
      </span>
    );
  }
  return (
    <PersonAvatar
      person={{ id: agent?.id ?? '', name: agent?.name ?? '', avatar, isAgent: true }}
      size={88}
      cornerRadius={corner}
    />
  );
}
