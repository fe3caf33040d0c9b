import type { ReactNode } from 'react';
import { ExitOut } from '../exit_out';
import { useMotionReduce } from '../motion_scope';
import { useCovered } from './use_covered';

/** The last picture of a removed row fades out where it stood, once its page can be seen, and is then done. */
export function RowGhost({ onDone, children }: { onDone: () => void; children: ReactNode }) {
  const reduce = useMotionReduce();
  const covered = useCovered(true);
  return (
    <ExitOut leaving={!covered} shape={reduce ? 'fade' : 'drop'} onGone={onDone}>
      {children}
    </ExitOut>
  );
}
