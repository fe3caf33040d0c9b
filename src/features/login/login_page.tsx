/*
 * Lays out the signed-out page and runs its opening. One LoginIntro is shared by the brand, the
 * tagline, the form and the version label, so all of them follow the same clock. The tagline's
 * place holds the most pressing message: the app lock's reason first, then the warning about an
 * insecure address, otherwise the slogan. Insets and keyboard height reach the stylesheet as
 * custom properties.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useState } from 'react';
import * as BrandName from '../../core/brand_name';
import { useZh } from '../../core/use_zh';
import { useMotionReduce } from '../../motion/motion_scope';
import { KelvoLockup, lockupMetrics } from '../../widgets/brand/kelvo_lockup';
import { DuoSafeArea } from '../../widgets/duo/duo_safe_area';
import { LateView } from '../../widgets/late_view';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { sharePendingPill } from '../share_in/open';
import { InsecureNotice } from './insecure_notice';
import { LockNotice, useLockReason } from './lock_notice';
import { LoginForm } from './login_form';
import { LoginIntro, startScale } from './login_intro';
import { LoginIntroFlip, LoginIntroReveal } from './login_intro_views';
import styles from './login_page.module.css';

/** What a signed-out app shows. */
export function LoginPage() {
  const zh = useZh();
  const intro = useLoginIntro(zh);
  const lockReason = useLockReason();
  const { pad, left, top, right, bottom, width, keyboard } = useOverlayFrame();

  // Outside the pad form the lift follows the keyboard up to 150: a keyboard of 100 gives 100, one
  // of 300 gives 150.
  const lift = pad ? 0 : Math.min(keyboard, 150);
  // The page already pads its bottom inset, so `--keyboard` carries only the rest: with a keyboard
  // of 300 and an inset of 34 it is 266. Scrolling to a field then leaves 300 + 12 free below it.
  const place = {
    padding: `${top}px 0 ${bottom}px`,
    scrollPadding: `${top + 12}px 0 ${Math.max(keyboard, bottom) + 12}px`,
    '--above': `${pad ? Math.max(0, 200 - top) : 104}px`,
    '--lift': `${lift}px`,
    '--keyboard': `${Math.max(0, keyboard - bottom)}px`,
  } as CSSProperties;
  return (
    <DuoSafeArea className={styles.page}>
      <main className={styles.scroller} style={place} data-intro-stage>
        <div className={styles.column}>
          <div className={styles.content}>
            <div>
              <LoginIntroFlip
                intro={intro}
                startScale={startScale(width - left - right, lockupMetrics(zh).width)}
                className={styles.brand}
              >
                <h1 className={styles.heading}>
                  <KelvoLockup zh={zh} time={zh === intro.zh ? intro.lockupTime : undefined} />
                </h1>
              </LoginIntroFlip>
              <LoginIntroReveal intro={intro} part="tagline" className={styles.tagline}>
                {lockReason ? (
                  <LockNotice reason={lockReason} zh={zh} />
                ) : isSecureContext ? (
                  '人与数字同事的协作平台'
                ) : (
                  <InsecureNotice zh={zh} />
                )}
              </LoginIntroReveal>
            </div>
            <LoginForm intro={intro} />
          </div>
          <LoginIntroReveal intro={intro} part="version" className={styles.version}>
            {BrandName.versionLabelFor(zh)}
          </LoginIntroReveal>
        </div>
      </main>
      <div className={styles.share} style={{ top: 20 + top }}>
        <LateView of={sharePendingPill} props={{}} />
      </div>
    </DuoSafeArea>
  );
}

/** Plays once for each login page, until the member does anything. */
function useLoginIntro(zh: boolean): LoginIntro {
  // Keeps the language of the first render, because the length of the drawing depends on it.
  const [intro] = useState(() => new LoginIntro(zh));
  const reduce = useMotionReduce();
  // After a change of language the running intro no longer fits the brand on the page, so it is
  // finished, and the brand gets no time from it.
  const skip = reduce || zh !== intro.zh;
  // A layout effect, so the first paint already has the right state. When `skip` changes, the
  // cleanup stops the driver before the finish puts it at its end.
  useLayoutEffect(() => {
    if (skip) intro.finish();
    else intro.play();
    return () => intro.dispose();
  }, [intro, skip]);
  // Listening in the capture phase on the window hears the event even if an element below stops
  // it. The one signal removes both listeners, and once the driver has completed, further calls to
  // finish change nothing.
  useEffect(() => {
    const ending = new AbortController();
    const options = { capture: true, signal: ending.signal };
    window.addEventListener('pointerdown', () => intro.finish(), options);
    window.addEventListener('keydown', () => intro.finish(), options);
    return () => ending.abort();
  }, [intro]);
  return intro;
}
