import { ArriveFade } from '../../../motion/arrive_fade';
import { FadeOverSwap } from '../../../motion/content_swap';
import { useChanges } from '../../../motion/use_changes';
import { mosaicLayout } from '../../../widgets/chat_row/mosaic_layout';
import { FaceAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useBarHeading } from '../../../widgets/pages/contacts_nav_scaffold';
import type { ChatDetailMemberCellVm } from '../model/chat_detail_vms';
import styles from './chat_head.module.css';

/** Which group it is, and whether it still is one. */
export function ChatGroupHead({
  name,
  members,
  isDissolved,
}: {
  name: string;
  members: readonly ChatDetailMemberCellVm[];
  isDissolved: boolean;
}) {
  const heading = useBarHeading();
  const wasDissolvedHere = useChanges(isDissolved) > 0;
  return (
    <div className={styles.head}>
      <Mosaic members={members.slice(0, 9)} />
      <div ref={heading} className={styles.name}>
        <h2>{name}</h2>
      </div>
      {isDissolved && (
        <ArriveFade arrive={wasDissolvedHere} className={styles.dissolved}>
          <KelvoLineIcon kind="lock" size={15} />
          该群聊已解散，仅可查看历史消息
        </ArriveFade>
      )}
    </div>
  );
}

const side = 88;

/** The group's avatar, large enough for every member's first character. */
function Mosaic({ members }: { members: readonly ChatDetailMemberCellVm[] }) {
  const { cell, places } = mosaicLayout(members.length);
  const scale = side / 48;
  const size = cell * scale;
  return (
    <div className={styles.mosaic} aria-hidden>
      <FadeOverSwap swapKey={members.map(signatureOf).join()}>
        {members.map((member, i) => {
          const { left = 0, top = 0 } = places[i] ?? {};
          return (
            <span
              key={member.id}
              className={styles.cell}
              style={{ left: left * scale, top: top * scale }}
            >
              <FaceAvatar face={member} size={size} glyphSize={Math.round(size / 2)} />
            </span>
          );
        })}
      </FadeOverSwap>
    </div>
  );
}

function signatureOf({ id, isAgent, glyph, avatarUrl = '' }: ChatDetailMemberCellVm): string {
  return [id, isAgent, glyph, avatarUrl].join('|');
}
