import { type ReactNode, useLayoutEffect, useRef } from 'react';
import type { IntroPart, LoginIntro } from './login_intro';

/** Lets one part of the page rise into place when its turn comes; until then it is out of reach. */
export function LoginIntroReveal({
  intro,
  part,
  className,
  children,
}: {
  intro: LoginIntro;
  part: IntroPart;
  className?: string;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const progress = intro.reveal(part);
    const show = () => {
      if (!element.current) return;
      const { value } = progress;
      const { style } = element.current;
      element.current.inert = value <= 0;
      style.opacity = value < 1 ? String(value) : '';
      style.translate = value < 1 ? `0 ${(1 - value) * 16}px` : '';
    };
    show();
    return progress.listen(show);
  }, [intro, part]);
  return (
    <div ref={element} className={className}>
      {children}
    </div>
  );
}

/**
 * Shows the brand larger and in the middle of the element around it that is marked `data-intro-stage`, and lets it
 * glide to where it belongs.
 */
export function LoginIntroFlip({
  intro,
  startScale,
  className,
  children,
}: {
  intro: LoginIntro;
  startScale: number;
  className?: string;
  children: ReactNode;
}) {
  const place = useRef<HTMLDivElement>(null);
  const flip = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const stage = place.current?.closest('[data-intro-stage]');
    if (!stage) return;
    const show = () => {
      if (!place.current || !flip.current) return;
      const left = 1 - intro.settle.value;
      const from = centreOf(stage);
      const to = centreOf(place.current);
      const way = `${(from.x - to.x) * left}px, ${(from.y - to.y) * left}px`;
      const scale = 1 + (startScale - 1) * left;
      flip.current.style.transform = left > 0 ? `translate(${way}) scale(${scale})` : '';
    };
    show();
    const resizes = new ResizeObserver(show);
    resizes.observe(stage);
    const stop = intro.settle.listen(show);
    return () => {
      stop();
      resizes.disconnect();
    };
  }, [intro, startScale]);
  return (
    <div ref={place} className={className}>
      <div ref={flip}>{children}</div>
    </div>
  );
}

function centreOf(element: Element): { x: number; y: number } {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
