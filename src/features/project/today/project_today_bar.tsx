/*
 * Renders the day's summary from the home value, and nothing while there is none. The outer
 * component reads today and hands it to Bar, whose hooks therefore run only once there is a day to
 * show. Bar asks the repository for a new view if the kept one belongs to another day. A tap opens
 * the sheet on the same controller, and a task chosen there closes the sheet before it is opened
 * on the page stack.
 */
import { useEffect } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import { dayStart } from '../../../data/projects/project_days';
import { usePageStack } from '../../../motion/pages/page_context';
import { Pressable } from '../../../motion/pressable';
import type { ProjectTodayView } from '../../../protocol/project';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import type { ProjectPaneProps } from '../detail/project_panes';
import { useKnownPeople } from '../panes/use_known_people';
import { projectOpener } from '../project_opener';
import * as ProjectTodayText from '../rules/project_today_text';
import styles from './project_today_bar.module.css';
import { ProjectTodaySheet } from './project_today_sheet';

/**
 * The member's day in the project, in one line; a tap tells more. It floats over the lower end of the tasks. Its place
 * and the room below them are the page's.
 */
export function ProjectTodayBar(props: ProjectPaneProps) {
  const { home } = props.controller;
  const today = useRead(home, (home) => home.value?.today);
  return today && <Bar {...props} today={today} />;
}

function Bar({ controller, embedded, today }: ProjectPaneProps & { today: ProjectTodayView }) {
  const { projectId, repository, members } = controller;
  const { keyboard } = useOverlayFrame();
  const personOf = useKnownPeople(members);
  const overlays = useOverlays();
  const opener = useProvider(projectOpener);
  const stack = usePageStack();
  // Reads the home value itself instead of today, so this runs when the bar mounts or its
  // controller, repository or project changes, not after each refresh. A refresh that still
  // brought another day would otherwise ask for the next one.
  useEffect(() => {
    // Kept from another day.
    const kept = controller.home.value?.today;
    if (kept && kept.dayStart !== dayStart()) void repository.refreshToday(projectId);
  }, [controller, repository, projectId]);

  const segments = ProjectTodayText.segments(today, (id) => personOf(id)?.name);
  const open = (bar: Element) => {
    // Measured at the tap, before the sheet opens, so the anchor is where the bar stands at that
    // moment.
    const anchor = bar.getBoundingClientRect();
    void overlays.showSheet(
      (page, isPopover) => (
        <ProjectTodaySheet
          controller={controller}
          isPopover={isPopover}
          onClose={() => page.pop()}
          onOpenTask={(taskId) => {
            page.pop();
            opener.task(stack, projectId, taskId);
          }}
        />
      ),
      { preferPopover: embedded, anchor },
    );
  };
  // With a keyboard of 300, say, the bar is inert and takes neither taps nor focus; at 0 it can be
  // used again.
  const isAway = keyboard > 0;
  return (
    <div className={styles.place} data-away={isAway || undefined} inert={isAway}>
      <KelvoGlassSurface glassKind="regular" radius={22} className={styles.pane}>
        <Pressable
          kind="chrome"
          foreground
          className={styles.bar}
          aria-label={['今天', ...segments].join('，')}
          data-testid="project-today-bar"
          onClick={({ currentTarget }) => open(currentTarget)}
        >
          <b>今天</b>
          <span className={styles.segments} data-testid="project-today-text">
            {segments.map((segment) => (
              <span key={segment}>{segment}</span>
            ))}
          </span>
          <KelvoLineIcon kind="chevRight" size={14} />
        </Pressable>
      </KelvoGlassSurface>
    </div>
  );
}
