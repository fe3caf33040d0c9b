import { type ReactNode, useState } from 'react';
import { ExitHold } from './exit_out';
import { useMotionReduce } from './motion_scope';
import { PopScale } from './pop_scale';

/**
 * A count that pops in, bumps when it changes and shrinks away at zero, still showing the last number.
 * `steady` is for dots, which never bump.
 */
export function MotionBadge({
  count,
  steady = false,
  className,
  children,
}: {
  count: number;
  steady?: boolean;
  className?: string;
  children: (count: number) => ReactNode;
}) {
  const reduce = useMotionReduce();
  // A badge that is there from the start does not pop in.
  const [wasEmpty, setWasEmpty] = useState(false);
  if (count < 1 && !wasEmpty) setWasEmpty(true);
  return (
    <ExitHold
      value={count < 1 ? undefined : count}
      shape={reduce ? 'fade' : 'chip'}
      className={className}
    >
      {(shown) => (
        <PopScale play={wasEmpty} bumpOn={steady ? undefined : shown}>
          {children(shown)}
        </PopScale>
      )}
    </ExitHold>
  );
}
