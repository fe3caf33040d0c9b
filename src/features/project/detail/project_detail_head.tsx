/*
 * Draws the head of a project from what the controller holds: tile and name, owner and date of
 * creation, and a strip of counts. The name may come from the list before the project has loaded,
 * while the other parts show skeletons until `home` is there. The counts join two sources, the
 * project itself and the board's lanes, which tell whether a host has stalled.
 */
import { type ReactNode, useState } from 'react';
import { useRead, useValue } from '../../../core/use_value';
import { ContentSwap, TextSwap } from '../../../motion/content_swap';
import { SkeletonBreath, SkeletonSwap } from '../../../motion/skeleton';
import type { ProjectHome, ProjectView } from '../../../protocol/project';
import { DateTime } from '../../../widgets/date_time';
import { IconCanvas } from '../../../widgets/icons/icon_canvas';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { box } from '../../../widgets/icons/path_data';
import { useBarHeading } from '../../../widgets/pages/contacts_nav_scaffold';
import { ProjectTile } from '../marks/project_tile';
import { useOwnerName } from '../use_owner_name';
import type { ProjectDetailController } from './project_detail_controller';
import styles from './project_detail_head.module.css';
import { countsOf } from './project_head_counts';

/** Which project it is, whose, and what goes on in it. */
export function ProjectDetailHead({
  controller,
  knownName,
}: {
  controller: ProjectDetailController;
  /** From the list that led here. */
  knownName?: string;
}) {
  const home = useValue(controller.home);
  const phase = useValue(controller.phase);
  // The loaded name wins over the one from the list, so a project renamed in the meantime corrects
  // itself once `home` arrives.
  const name = home?.project.name ?? knownName;
  // This hook has to stay above the early return: React needs the same hooks in each rendering,
  // also in the one where the phase turns to `failed`.
  const heading = useBarHeading();
  if (phase === 'failed' && name === undefined) return <div className={styles.gap} />;
  // For the parts that need the whole project. After a failure they are left out, as their
  // skeletons would promise something that isn't coming; a later `home` sets the phase to `ready`
  // and brings them back.
  const withRest = (skeleton: string | undefined, rest: (home: ProjectHome) => ReactNode) =>
    phase !== 'failed' && (
      <SkeletonSwap loading={!home} skeleton={<Bar className={skeleton} />}>
        {home && rest(home)}
      </SkeletonSwap>
    );
  return (
    <header className={styles.head}>
      <div className={styles.row}>
        {name === undefined ? (
          <Bar className={styles.noTile} />
        ) : (
          <ProjectTile
            projectId={controller.projectId}
            name={name}
            size="large"
            data-testid="project-head-tile"
          />
        )}
        <div className={styles.texts}>
          <h2 ref={heading} className={styles.title}>
            {name === undefined ? (
              <Bar className={styles.noTitle} />
            ) : (
              <ContentSwap swapKey={name}>
                <div className={styles.name}>{name}</div>
              </ContentSwap>
            )}
          </h2>
          <div className={styles.sub}>
            {withRest(styles.noSub, ({ project }) => (
              <Owner project={project} />
            ))}
          </div>
        </div>
      </div>
      <div className={styles.counts}>
        {withRest(styles.noCounts, (shown) => (
          <Counts home={shown} controller={controller} />
        ))}
      </div>
    </header>
  );
}

function Bar({ className }: { className?: string }) {
  return (
    <SkeletonBreath>
      <div className={`${styles.bar} ${className}`} />
    </SkeletonBreath>
  );
}

const building = `${box(4, 2, 20, 22, 2)}M9 6h.01M15 6h.01M9 10h.01M15 10h.01M9 14h.01M15 14h.01M10 22v-4h4v4`;

/**
 * The icon appears only with an `orgId`, but `useOwnerName` is called in either case: it is a
 * hook, and must not move inside that condition.
 */
function Owner({ project }: { project: ProjectView }) {
  return (
    <div className={styles.owner}>
      <span className={styles.ownerName}>
        {project.orgId && (
          <span className={styles.building}>
            <IconCanvas size={12} strokeWidth={1.9}>
              <path d={building} />
            </IconCanvas>
          </span>
        )}
        {useOwnerName(project.orgId)}
      </span>
      <span className={styles.created}>
        创建于 <DateTime at={project.createdAt} />
      </span>
    </div>
  );
}

function Counts({
  home,
  controller: { lanes },
}: {
  home: ProjectHome;
  controller: ProjectDetailController;
}) {
  // Three answers: undefined while the board's current view is still loading, otherwise whether
  // any host has stalled.
  const told = useRead(lanes, ({ shown }) =>
    shown?.loaded ? shown.stalledHosts.length > 0 : undefined,
  );
  // Another view of the tasks tells it only once it is loaded.
  const [isOffline, setIsOffline] = useState(false);
  // Setting state while rendering makes React render again at once, and the comparison ends that
  // after one round. With one stalled host `told` is true and is kept; a switch to an unloaded
  // view gives undefined and the warning stays; a loaded view without stalled hosts gives false
  // and removes it.
  if (told !== undefined && told !== isOffline) setIsOffline(told);
  const { urgent, usual } = countsOf(home, isOffline);
  // `data-urgent` falls back to undefined because React would write false out as the text "false",
  // leaving the attribute in place for styles to match.
  return (
    <div className={styles.strip} data-urgent={urgent.length > 0 || undefined}>
      {[...urgent, ...usual].map(({ key, text, tone }) => (
        <span
          key={key}
          className={styles.count}
          data-tone={tone}
          data-testid={`project-strip-${key}`}
        >
          {key === 'alert' && <KelvoLineIcon kind="triangleAlert" size={12} />}
          <TextSwap text={text} />
        </span>
      ))}
    </div>
  );
}
