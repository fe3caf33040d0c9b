import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { useElementMotion } from './element_motion';
import { bump, popIn } from './keyframes';
import { useChanges } from './use_changes';

/** Pops its content in when it is first shown. `transform-origin` of its class says from where. */
export function PopScale({
  play = true,
  bumpOn,
  className,
  children,
}: {
  play?: boolean;
  /** Bumps the content whenever this changes. */
  bumpOn?: unknown;
  className?: string;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  const { reduce, muted, play: move, isPlaying } = useElementMotion(element);
  const changes = useChanges(bumpOn);
  const enter = useEffectEvent(() => (play && !muted.value ? move(...popIn(reduce)) : undefined));
  const change = useEffectEvent(() => {
    if (!reduce && !muted.value && !isPlaying()) move(...bump());
  });
  useLayoutEffect(() => {
    const pop = enter();
    return () => pop?.cancel();
  }, []);
  useLayoutEffect(() => {
    if (changes > 0) change();
  }, [changes]);
  return (
    <div ref={element} className={className}>
      {children}
    </div>
  );
}
