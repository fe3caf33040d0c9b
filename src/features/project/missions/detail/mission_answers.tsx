import { type RefObject, useEffect, useRef, useState } from 'react';
import { useOwned } from '../../../../core/use_owned';
import { useProvider } from '../../../../core/use_provider';
import { useRead } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import { watchEdge } from '../../../../motion/list/list_edges';
import { scrollerOf } from '../../../../motion/scroll_follow';
import * as ProjectTodayText from '../../rules/project_today_text';
import { FlowCard, FlowSection } from '../../task/flow/flow_section';
import { TaskPlace } from '../../task/task_place';
import { ProjectCoordAnswerFeed } from '../project_coord_answer_feed';
import { ProjectCoordAnswerList } from '../project_coord_answer_list';
import styles from './mission_answers.module.css';
import type { MissionPartProps } from './mission_part';
import { useMissionNames } from './use_mission_names';

/** The questions of the mission's tasks that its coordinator has answered; there once some are known. */
export function MissionAnswers({
  controller,
  detail: { mission },
  onOpen,
}: MissionPartProps & { onOpen: (taskId: string) => void }) {
  const { projectId, missionId } = controller;
  const client = useProvider(DataProviders.restClient);
  const { personOf, knownNameOf } = useMissionNames(controller);
  const feed = useOwned(() => new ProjectCoordAnswerFeed(client, projectId, { missionId }));
  const place = useFirstPage(feed);
  const hasAnswers = useRead(feed, (feed) => feed.items.length > 0);
  const hasFailed = useHasFailed(feed);
  const title = ProjectTodayText.missionAnswersHead(
    personOf(mission.coordinatorAgentId, true).name,
  );
  return (
    <div ref={place}>
      <TaskPlace shows={hasAnswers || hasFailed ? title : undefined} arrival="fade" steady>
        {(shown) => (
          <FlowSection title={shown} testId="mission-answers">
            <FlowCard>
              <div className={styles.list}>
                <ProjectCoordAnswerList feed={feed} nameOf={knownNameOf} onOpenTask={onOpen} />
              </div>
            </FlowCard>
          </FlowSection>
        )}
      </TaskPlace>
    </div>
  );
}

/** The `ref` of the list's place: its first page is loaded once that is less than a screen below the screen. */
function useFirstPage(feed: ProjectCoordAnswerFeed): RefObject<HTMLDivElement | null> {
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const { current: edge } = place;
    const scroller = edge && scrollerOf(edge);
    if (!edge || !scroller || feed.loaded) return;
    const stop = watchEdge({ scroller, edge, range: scroller.clientHeight }, (near) => {
      if (!near) return;
      stop();
      void feed.first();
    });
    return stop;
  }, [feed]);
  return place;
}

/** The first page has failed and not come since: also while it is tried again, so that the list does not blink. */
function useHasFailed(feed: ProjectCoordAnswerFeed): boolean {
  const isLoaded = useRead(feed, (feed) => feed.loaded);
  const failsNow = useRead(feed, (feed) => feed.failed);
  const [hasFailed, setHasFailed] = useState(false);
  if (failsNow && !hasFailed) setHasFailed(true);
  return hasFailed && !isLoaded;
}
