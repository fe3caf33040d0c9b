import type { ReactNode } from 'react';
import { ArriveFade } from './arrive_fade';
import { useBusyGrace } from './busy_grace';
import { useMotionReduce } from './motion_scope';
import styles from './skeleton.module.css';

/** The look of content that is still loading: after a second it begins to breathe. */
export function SkeletonBreath({ children }: { children: ReactNode }) {
  const reduce = useMotionReduce();
  return <div className={reduce ? undefined : styles.breath}>{children}</div>;
}

/**
 * Shows nothing for the first 200 ms of a load, then the skeleton. Content fades in only where it takes the
 * place of a skeleton that was seen.
 */
export function SkeletonSwap({
  loading,
  skeleton,
  className,
  children,
}: {
  loading: boolean;
  skeleton: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  const skeletonSeen = useBusyGrace(loading);
  if (loading) return skeletonSeen && <SkeletonBreath>{skeleton}</SkeletonBreath>;
  return (
    <ArriveFade arrive={skeletonSeen} className={className}>
      {children}
    </ArriveFade>
  );
}
