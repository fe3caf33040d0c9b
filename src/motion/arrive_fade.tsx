import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { useBusyGrace } from './busy_grace';
import { useElementMotion } from './element_motion';
import { fadeIn } from './keyframes';
import { useChanges } from './use_changes';

interface FadeProps {
  /** Fades in when it is first shown. */
  arrive?: boolean;
  /** Fades in again whenever this changes. */
  token?: unknown;
  className?: string;
  'data-testid'?: string;
  children: ReactNode;
}

/**
 * Fades its content in. With `grace`, for signs of waiting, nothing is there until the wait has lasted 200 ms;
 * then `onGrace` is called.
 */
export function ArriveFade({
  grace = false,
  onGrace,
  ...fade
}: { grace?: boolean; onGrace?: () => void } & FadeProps) {
  if (!grace) return <Fade {...fade} />;
  return (
    <AfterGrace onGrace={onGrace}>
      <Fade {...fade} arrive />
    </AfterGrace>
  );
}

function Fade({ arrive = true, token, children, ...rest }: FadeProps) {
  const element = useRef<HTMLDivElement>(null);
  const { muted, play } = useElementMotion(element);
  const changes = useChanges(token);
  const begin = useEffectEvent((first: boolean) =>
    muted.value || (first && !arrive) ? undefined : play(...fadeIn()),
  );
  useLayoutEffect(() => {
    const fade = begin(changes === 0);
    return () => fade?.cancel();
  }, [changes]);

  return (
    <div {...rest} ref={element}>
      {children}
    </div>
  );
}

function AfterGrace({ onGrace, children }: { onGrace?: () => void; children: ReactNode }) {
  const over = useBusyGrace(true);
  const tell = useEffectEvent(() => onGrace?.());
  useEffect(() => {
    if (over) tell();
  }, [over]);
  return over && children;
}
