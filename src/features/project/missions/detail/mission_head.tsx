/*
 * Draws the top of a mission's page: the project's tile and name, the mission's own name and id,
 * and the conversation that it came from. The project name is read from the controller's home and
 * the conversation name from the channel repository, so either may be missing at first and fill in
 * later. The hook for the conversation name is shared with the end of the page.
 */
import { useProvider } from '../../../../core/use_provider';
import { useRead } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { ProjectTile } from '../../marks/project_tile';
import * as ProjectMissionLogic from '../project_mission_logic';
import styles from './mission_head.module.css';
import type { MissionPartProps } from './mission_part';

/** Which mission it is, and where it came from. */
export function MissionHead({ controller, detail: { mission } }: MissionPartProps) {
  const { home, projectId } = controller;
  // Undefined until home has a value; the heading then says just "Mission".
  const projectName = useRead(home, (home) => home.value?.project.name);
  const sourceName = useSourceName(mission.sourceChannelId);
  // The icon depends on the mission having a source channel, not on its name being known.
  return (
    <div className={styles.head} data-testid="mission-identity">
      <ProjectTile projectId={projectId} name={projectName ?? ''} size="medium" />
      <div className={styles.text}>
        <div className={styles.project}>
          {projectName === undefined ? 'Mission' : `Mission · ${projectName}`}
        </div>
        <h2 className={styles.name} data-cancelled={mission.status === 'cancelled' || undefined}>
          {mission.name}
        </h2>
        <div className={styles.origin}>
          {mission.sourceChannelId && <KelvoLineIcon kind="msgCircle" size={12} />}
          <span>{ProjectMissionLogic.identityMeta(mission, sourceName)}</span>
        </div>
        <div className={styles.id}>{mission.missionId}</div>
      </div>
    </div>
  );
}

/** The name of the conversation that a mission came from, if the member has it. */
export function useSourceName(channelId: string | undefined): string | undefined {
  const channels = useProvider(DataProviders.channelRepository);
  // Read again on each row change of the repository. No channel id, an unknown channel and an
  // empty name all come out as undefined, so callers have a single case to handle.
  return useRead(
    channels.rowChanges,
    () => (channelId && channels.channelOf(channelId)?.name) || undefined,
  );
}
