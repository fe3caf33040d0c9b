import { useEffect, useRef, useState } from 'react';
import { FoldReveal } from '../../motion/fold';
import { useMotionReduce } from '../../motion/motion_scope';
import { KelvoLineIcon } from '../icons/line_icon';
import styles from './form_trouble.module.css';

/** What is wrong with a field, under it. */
export function FormTrouble({
  text,
  'data-testid': testId,
}: {
  text: string;
  'data-testid'?: string;
}) {
  return (
    <div className={styles.trouble} role="alert" data-testid={testId}>
      <KelvoLineIcon kind="alert" size={14} />
      {text}
    </div>
  );
}

/** Why the server did not take the form. It can still be read while it folds away. */
export function FormServerTrouble({
  text,
  'data-testid': testId,
}: {
  text: string | undefined;
  'data-testid': string;
}) {
  const [last, setLast] = useState(text);
  if (text !== undefined && text !== last) setLast(text);
  const place = useRef<HTMLDivElement>(null);
  const behavior = useMotionReduce() ? 'instant' : 'smooth';
  const isThere = text !== undefined;
  useEffect(() => {
    // The form may be scrolled elsewhere.
    if (isThere) place.current?.scrollIntoView({ block: 'center', behavior });
  }, [isThere, behavior]);
  return (
    <div ref={place}>
      <FoldReveal open={isThere} dropWhenClosed>
        <FormTrouble text={text ?? last ?? ''} data-testid={testId} />
      </FoldReveal>
    </div>
  );
}
