import styles from './project_progress_ring.module.css';

const strokes = { 16: 3, 18: 2.5, 28: 3 } as const;

/** How much of something is done, from 0 to 1. Its class may set `--ring` and `--track`. */
export function ProjectProgressRing({
  size,
  value,
  className = '',
  'data-testid': testId,
}: {
  size: keyof typeof strokes;
  value: number;
  className?: string;
  'data-testid'?: string;
}) {
  const middle = size / 2;
  const circle = {
    cx: middle,
    cy: middle,
    r: middle - (size === 18 ? 2 : 3),
    strokeWidth: strokes[size],
  };
  const done = Math.min(1, Math.max(0, value));
  return (
    <svg
      className={`${styles.ring} ${className}`}
      width={size}
      height={size}
      data-deep={size === 18 || undefined}
      data-testid={testId}
      aria-hidden="true"
    >
      <circle {...circle} className={styles.track} />
      {/* A round end would show as a dot where there is nothing yet. */}
      <circle
        {...circle}
        className={styles.done}
        pathLength={1}
        strokeDasharray={`${done} 1`}
        strokeLinecap={done > 0 ? 'round' : 'butt'}
        transform={`rotate(-90 ${middle} ${middle})`}
      />
    </svg>
  );
}
