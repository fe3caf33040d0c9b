/*
 * Shows the people a task can go to as one radio group and reports a single pick.
 * AssigneeCandidates supplies the rows and the member behind a picked id, the paged member list
 * drives what stands at the end, and the load is fetched beside them without holding the rows up.
 * A tap only stores the picked id: the mark moves with it, and a timer then passes the choice to
 * `onPick`.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { ProjectPagedList } from '../../../data/project_paged_list';
import { projectRepository } from '../../../data/projects/project_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useRestedTaps } from '../../../motion/pages/rested_taps';
import { Pressable } from '../../../motion/pressable';
import type { ProjectMemberView } from '../../../protocol/project';
import {
  type AssigneeLoad,
  loadOf,
  type ProjectAssigneeLoad,
} from '../../../protocol/project_assignee_load';
import { ProjectLaneLoadingRow, ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import { projectPeople } from '../people/project_people';
import { AssigneeCandidates } from './assignee_candidates';
import styles from './assignee_list.module.css';
import { AssigneeRow } from './assignee_row';

/**
 * An object without a member is a real choice, namely nobody. That nothing changes is told by
 * leaving out the whole object, so callers test the choice before they look at its member.
 */
export interface ProjectAssigneeChoice {
  /** Nobody without one. */
  readonly member?: ProjectMemberView;
  /** How busy the member is, if that was asked for and has arrived by then. */
  readonly load?: AssigneeLoad;
}

export interface AssigneeQuestion {
  readonly projectId: string;
  /** Who has the task now. */
  readonly currentId?: string;
  /** The task may go to nobody. */
  readonly offersNobody?: boolean;
  /** Tells under each agent how soon it could begin. */
  readonly showsLoad?: boolean;
}

/** How long the mark is seen at its new place before the list closes. */
const markTime = 150;
/**
 * Stands in for an id, so that a task without an assignee marks the row for nobody, and picking
 * that row then counts as no change.
 */
const nobody = '';

/** Everybody whom a task can be given to. */
export function AssigneeList({
  projectId,
  currentId = nobody,
  offersNobody = false,
  showsLoad = false,
  onPick,
}: AssigneeQuestion & {
  /** Without a choice when everything stays as it is. */
  onPick: (choice?: ProjectAssigneeChoice) => void;
}) {
  const members = useProvider(projectRepository).membersOf(projectId);
  const people = useProvider(projectPeople);
  const { changes } = useProvider(DataProviders.channelMemberDirectory);
  // Made once per mount, so the effect below starts and stops the same instance. It keeps the
  // projectId it was first given.
  const [candidates] = useState(
    () => new AssigneeCandidates({ projectId, members, people, changes }),
  );
  useEffect(() => candidates.start(), [candidates]);
  const shown = useValue(candidates.shown);
  // Stays undefined when `showsLoad` is false. Only agents other than the current assignee get a
  // line for it.
  const loads = useAssigneeLoad(projectId, showsLoad);

  const [picked, setPicked] = useState<string>();
  // An effect event, so that the timer calls it with the latest `loads` and `onPick` without being
  // restarted when they change. A load that arrives while the mark is shown is still handed over.
  const answer = useEffectEvent((id: string) => {
    const member = id === nobody ? undefined : candidates.memberOf(id);
    if (id === currentId) onPick();
    else onPick({ member, load: member && loads && loadOf(loads, id) });
  });
  useEffect(() => {
    if (picked === undefined) return;
    // Unmounting within this time clears the timer, and then no choice is reported.
    const timer = setTimeout(() => answer(picked), markTime);
    return () => clearTimeout(timer);
  }, [picked]);
  const rowOf = (id: string) => ({
    isChosen: id === (picked ?? currentId),
    // The first tap wins: with 'a' picked, a tap on 'b' leaves 'a' in place, so the timer is not
    // started again.
    onClick: () => setPicked((earlier) => earlier ?? id),
  });

  const restedTaps = useRestedTaps();
  return (
    <div ref={restedTaps} role="radiogroup" aria-label="负责人" className={styles.list}>
      {offersNobody && (
        <div className={styles.card}>
          <AssigneeRow {...rowOf(nobody)} />
        </div>
      )}
      {shown.length > 0 && (
        <div className={styles.card}>
          {shown.map((person) => (
            <AssigneeRow
              key={person.id}
              person={person}
              hasLoad={showsLoad && person.isAgent && person.id !== currentId}
              load={loads && loadOf(loads, person.id)}
              {...rowOf(person.id)}
            />
          ))}
        </div>
      )}
      <ListEnd members={members} />
    </div>
  );
}

/** What follows the members: more of them, or why there are none. */
function ListEnd({ members }: { members: ProjectPagedList<ProjectMemberView> }) {
  const isLoaded = useRead(members, (members) => members.loaded);
  // An error counts only while nothing is loading; during a new attempt the loading row stands
  // here instead.
  const hasFailed = useRead(members, (members) => members.error !== undefined && !members.loading);
  const hasMore = useRead(members, (members) => members.nextCursor !== undefined);
  const isPaging = useRead(members, (members) => members.loadingMore);
  if (!isLoaded && hasFailed) {
    return (
      <Pressable
        kind="text"
        className={styles.failed}
        data-testid="assignee-fail"
        onClick={() => void members.refresh()}
      >
        成员没有载入，点此重试
      </Pressable>
    );
  }
  if (!isLoaded) {
    return (
      <ArriveFade>
        <div data-testid="assignee-loading">
          <ProjectLaneLoadingRow label="正在载入成员…" />
        </div>
      </ArriveFade>
    );
  }
  // From here on the first page is in. A later page that fails does not bring back the retry text
  // above, as that needs `isLoaded` to be false.
  if (!hasMore) return null;
  return (
    <ProjectLaneMore
      label="展开更多成员"
      failText="没有取到更多成员，请检查网络后重试"
      busy={isPaging}
      data-testid="assignee-more"
      onMore={() => members.more()}
    />
  );
}

/** Asked for once; the list does without it as well. */
function useAssigneeLoad(projectId: string, isWanted: boolean): ProjectAssigneeLoad | undefined {
  const client = useProvider(DataProviders.restClient);
  const [loads, setLoads] = useState<ProjectAssigneeLoad>();
  useEffect(() => {
    if (!isWanted) return;
    const ending = new AbortController();
    // A failure is dropped, as is the rejection after an abort: `loads` stays as it was and the
    // rows go without the line.
    client.getAssigneeLoad(projectId, ending.signal).then(setLoads, () => {});
    return () => ending.abort();
  }, [client, projectId, isWanted]);
  return loads;
}
