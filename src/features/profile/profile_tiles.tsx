import { useValue } from '../../core/use_value';
import { ArriveFade } from '../../motion/arrive_fade';
import { useBusyGrace } from '../../motion/busy_grace';
import { usePage } from '../../motion/pages/page_context';
import { PopScale } from '../../motion/pop_scale';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import { ActionTile } from './action_tile';
import { useProfileCard } from './profile_card_context';
import { displayNameOf, type ProfileData, type ProfileView } from './profile_controller';
import styles from './profile_tiles.module.css';

/** What the member can do with whom the card shows, in one tap each. */
export function ProfileTiles({ view, data }: { view: ProfileView; data: ProfileData }) {
  const isStranger = data.kind === 'human' && !data.isFriend;
  return (
    <div className={styles.tiles}>
      {isStranger && <FriendTile reqSent={view.reqSent} />}
      {/* A stranger can be written to by those who share an organisation with them. */}
      {(!isStranger || data.orgLine) && <DmTile data={data} />}
    </div>
  );
}

function FriendTile({ reqSent }: { reqSent: boolean }) {
  const card = useProfileCard();
  const adding = useValue(card.adding);
  const spins = useBusyGrace(adding);
  if (reqSent && !adding) {
    return (
      <ArriveFade>
        <ActionTile
          testId="tile-sent"
          icon={
            <PopScale>
              <KelvoLineIcon kind="check" size={22} />
            </PopScale>
          }
          label="已申请"
          done
        />
      </ArriveFade>
    );
  }
  return (
    <ActionTile
      testId="tile-add"
      icon={spins ? <KelvoSpinLoader size={22} /> : <KelvoLineIcon kind="userPlus" size={22} />}
      label="加好友"
      onClick={adding ? undefined : () => void card.addFriend()}
    />
  );
}

function DmTile({ data }: { data: ProfileData }) {
  const card = useProfileCard();
  const page = usePage();
  const locked = useValue(card.adding);
  return (
    <ActionTile
      icon={<KelvoLineIcon kind="chat" size={22} />}
      label="发消息"
      onClick={locked || !page ? undefined : () => void card.openDm(displayNameOf(data), page)}
    />
  );
}
