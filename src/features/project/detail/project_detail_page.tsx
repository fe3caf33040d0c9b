import { type CSSProperties, useEffect, useEffectEvent, useRef } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { usePage, usePageStack, useRootStack } from '../../../motion/pages/page_context';
import { useToast } from '../../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { PageBanner } from '../../../widgets/pages/page_banner';
import { useOwnWorkClock, WorkClockContext } from '../clock/use_work_clock';
import { type ProjectPlace, projectBeside } from '../project_beside';
import { openPlace, type ProjectToOpen, projectOpener } from '../project_opener';
import { ProjectTodayBar } from '../today/project_today_bar';
import { useTellGone } from '../use_tell_gone';
import type { ProjectDetailController } from './project_detail_controller';
import { ProjectDetailHead } from './project_detail_head';
import { ProjectBackButton, ProjectNavButtons, refreshFailText } from './project_detail_nav';
import styles from './project_detail_page.module.css';
import type { ProjectPaneProps } from './project_panes';
import { goneText, ProjectTabs } from './project_tabs';
import { useDetailController } from './use_detail_controller';

/**
 * A project: its head, and under the bar with the tabs whatever the selected one shows. Phones have it as a page of its
 * own, tablets beside the list of projects, where it opens the task or the mission in question itself.
 */
export function ProjectDetailPage({ projectId, name, taskId, missionId }: ProjectToOpen) {
  const controller = useDetailController(projectId, {
    initialTab: missionId === undefined ? 'tasks' : 'missions',
    timed: taskId === undefined && missionId === undefined,
  });
  const page = usePage();
  const embedded = page === undefined;
  useRefreshToast(controller);
  useLeaveWhenGone(controller);
  useContactsBeyondTasks(controller);
  useLanding(controller, { projectId, taskId, missionId });

  const home = useValue(controller.home);
  const phase = useValue(controller.phase);
  const isReady = phase === 'ready';
  // Who only came for a task or a mission doesn't go back to the projects.
  const backLabel = phase === 'failed' && (taskId ?? missionId) !== undefined ? '返回' : '项目';
  const { govern } = useValue(controller.access);
  const side = embedded ? 24 : 16;
  return (
    <WorkClockContext value={useOwnWorkClock()}>
      <div className={styles.page} style={{ '--side': `${side}px` } as CSSProperties}>
        <ContactsNavScaffold
          title={home?.project.name ?? name ?? ''}
          side={side}
          leading={page && <ProjectBackButton label={backLabel} />}
          trailing={isReady && <ProjectNavButtons controller={controller} />}
          trailingWidth={isReady ? (govern ? 96 : 44) : 0}
          banner={<PageBanner />}
        >
          <ProjectDetailHead controller={controller} knownName={name} />
          <ProjectTabs controller={controller} embedded={embedded} />
        </ContactsNavScaffold>
        <Today controller={controller} embedded={embedded} />
      </div>
    </WorkClockContext>
  );
}

function Today(props: ProjectPaneProps) {
  const { bottom, left, right } = useOverlayFrame();
  if (useValue(props.controller.slot.tab) !== 'tasks') return null;
  return (
    <div
      className={styles.today}
      style={{ bottom: bottom + 16, marginLeft: left, marginRight: right }}
      data-embedded={props.embedded || undefined}
    >
      <ProjectTodayBar {...props} />
    </div>
  );
}

/** What is on screen could not be read again, and stays. */
function useRefreshToast({ refreshFailed }: ProjectDetailController) {
  const toast = useToast();
  useEffect(
    () =>
      refreshFailed.listen((message) =>
        toast.show('alert', message ?? refreshFailText, { failed: true }),
      ),
    [refreshFailed, toast],
  );
}

/** A project that was deleted, or that the member may not see any more, closes with all that it had opened. */
function useLeaveWhenGone(controller: ProjectDetailController) {
  const stack = usePageStack();
  const root = useRootStack();
  const page = usePage();
  const beside = useProvider(projectBeside);
  const { note, tell } = useTellGone(goneText);
  const isGone = useValue(controller.phase) === 'gone';
  useEffect(
    () =>
      controller.phase.listen((phase) => {
        if (phase === 'gone') note();
      }),
    [controller, note],
  );
  const leave = useEffectEvent(() => {
    const tellWhy = () => {
      if (!controller.hasLeft) tell();
    };
    if (page) {
      stack.popUntil(page);
      page.pop();
      void page.gone.then(tellWhy);
    } else {
      stack.popAll();
      root.popAll();
      tellWhy();
    }
  });
  useEffect(() => {
    if (isGone) leave();
  }, [isGone]);

  // Beside the list, another project may take its place before its own page has found out.
  const giveWay = useEffectEvent(() => {
    if (page) return;
    note();
    root.popAll();
    const { phase, access, hasLeft } = controller;
    if (phase.value === 'ready' && access.value.member && !hasLeft) tell();
  });
  useEffect(() => beside.unlisted.listen(() => giveWay()), [beside]);
}

/** Only the tasks do without the names and pictures in the contacts. */
function useContactsBeyondTasks({ slot }: ProjectDetailController) {
  const contacts = useProvider(DataProviders.contactsRepository);
  const isNeeded = useValue(slot.tab) !== 'tasks';
  useEffect(() => {
    if (isNeeded) contacts.ensureLoaded().catch(() => {});
  }, [isNeeded, contacts]);
}

/**
 * Opens the task or the mission that the member came for, once the project stands. On phones that happened at once, to
 * be taken back if there is no project to be had.
 */
function useLanding({ phase }: ProjectDetailController, place: ProjectPlace) {
  const stack = usePageStack();
  const page = usePage();
  const opener = useProvider(projectOpener);
  const landed = useRef(page !== undefined);
  const land = useEffectEvent(() => openPlace(opener, stack, place));
  const now = useValue(phase);
  useEffect(() => {
    if (now === 'failed') {
      if (page) stack.popUntil(page);
      landed.current = false;
    }
    if (now !== 'ready' || landed.current) return;
    landed.current = true;
    land();
  }, [now, page, stack]);
}
