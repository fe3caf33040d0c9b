import { KelvoGroupRow } from '../../widgets/rows/group_row';
import { useProfileCard } from './profile_card_context';
import styles from './profile_content.module.css';
import { isGone, type ProfileData, type ProfileView } from './profile_controller';
import { AgentHero, GoneHero, HumanHero } from './profile_hero';
import {
  ArchiveRow,
  HostRow,
  ModelRow,
  OrgRow,
  OwnerRow,
  ownerOf,
  ProfileGroup,
  RemarkRow,
  UnfriendRow,
} from './profile_rows';
import { ProfileTiles } from './profile_tiles';

/** The subject of the card: who it is, what the member can do with them, and what else there is to know. */
export function ProfileContent({ view, data }: { view: ProfileView; data: ProfileData }) {
  if (isGone(data)) return <GoneHero data={data} />;
  return (
    <>
      {data.kind === 'human' ? <HumanHero data={data} /> : <AgentHero data={data} />}
      <div className={styles.below}>
        <ProfileTiles view={view} data={data} />
        <Rows view={view} data={data} />
      </div>
    </>
  );
}

function Rows({ view, data }: { view: ProfileView; data: ProfileData }) {
  const { controller } = useProfileCard();
  const { source } = view;
  const org = data.orgLine ? <OrgRow line={data.orgLine} /> : undefined;
  if (data.kind === 'agent') {
    const { agent } = data;
    const isMine = controller.isMine(data);
    const owner = ownerOf(agent);
    return (
      <>
        <ProfileGroup>
          {isMine && <ModelRow agent={agent} />}
          {isMine && <HostRow agent={agent} />}
          {!isMine && owner && <OwnerRow owner={owner} agentName={agent.name ?? ''} />}
          {org}
        </ProfileGroup>
        <ProfileGroup>
          <ArchiveRow isMine={isMine} />
        </ProfileGroup>
      </>
    );
  }
  if (!data.isFriend) {
    return (
      <ProfileGroup>
        {source ? <KelvoGroupRow title="来源" value={source} /> : undefined}
        {org}
      </ProfileGroup>
    );
  }
  return (
    <>
      <ProfileGroup>
        <RemarkRow data={data} />
        {org}
      </ProfileGroup>
      <ProfileGroup>
        <UnfriendRow data={data} />
      </ProfileGroup>
    </>
  );
}
