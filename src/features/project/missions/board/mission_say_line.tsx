import { ContentSwap } from '../../../../motion/content_swap';
import { joinSay, type ProjectSaySegment } from '../../rules/project_mission_say';
import styles from './mission_say_line.module.css';

/** How a mission goes, on one line. Of what has no room, the last parts are left out whole. */
export function ProjectMissionSayLine({ segments }: { segments: readonly ProjectSaySegment[] }) {
  if (segments.length === 0) return null;
  return (
    <ContentSwap swapKey={joinSay(segments, segments.length)} className={styles.place}>
      <div ref={hideWhatWraps} className={styles.line} data-testid="lane-say">
        {segments.map(({ text, tone }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a part is nothing but its place and its text
          <span key={i} className={styles.segment} data-tone={tone}>
            {text}
          </span>
        ))}
      </div>
    </ContentSwap>
  );
}

/** From screen readers too, until the returned function is called. */
function hideWhatWraps(line: HTMLElement | null) {
  if (!line) return;
  const width = new ResizeObserver(() => {
    const [first] = line.children;
    for (const part of line.children) {
      const isBelow = part.getBoundingClientRect().top > (first?.getBoundingClientRect().top ?? 0);
      part.ariaHidden = isBelow ? 'true' : null;
    }
  });
  width.observe(line);
  return () => width.disconnect();
}
