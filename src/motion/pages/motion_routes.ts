import type { ValueListenable } from '../../core/notifier';
import { linear } from '../curves';
import * as MotionTokens from '../motion_tokens';
import type { MotionRoute, PanelPlacement, RouteMotion } from './motion_route';

type Build<T> = MotionRoute<T>['build'];

const shortFade: RouteMotion = {
  enter: MotionTokens.quick,
  exit: MotionTokens.quick,
  curve: MotionTokens.quint,
  fades: true,
};

/** A page that slides in from the right and pushes the one beneath aside. */
export function push<T = void>(
  build: Build<T>,
  { instantEnter = false }: { instantEnter?: boolean } = {},
): MotionRoute<T> {
  return {
    build,
    role: 'region',
    opaque: true,
    shiftsBeneath: true,
    motion: {
      enter: instantEnter ? 0 : 350,
      exit: 300,
      curve: MotionTokens.glide,
      transform: (v) => `translateX(${(1 - v) * 100}%)`,
    },
    reducedMotion: instantEnter ? { ...shortFade, enter: 0 } : shortFade,
  };
}

/** A page that fades in over the one beneath. */
export function fade<T = void>(build: Build<T>): MotionRoute<T> {
  return {
    build,
    role: 'region',
    opaque: true,
    motion: { ...shortFade, enter: MotionTokens.page, exit: MotionTokens.page },
    reducedMotion: shortFade,
  };
}

/** A page for one short task, such as a table in full size. */
export function modalPage<T = void>(build: Build<T>): MotionRoute<T> {
  return {
    build,
    role: 'region',
    opaque: true,
    motion: {
      ...shortFade,
      enter: MotionTokens.page,
      transform: growFrom(0.98),
      keepsSize: true,
    },
    reducedMotion: shortFade,
  };
}

/** A page through which the one beneath can be seen, such as a picture over its chat. */
export function overlayFade<T = void>(build: Build<T>): MotionRoute<T> {
  return {
    build,
    role: 'region',
    opaque: false,
    motion: {
      enter: MotionTokens.page,
      exit: MotionTokens.page,
      curve: MotionTokens.glide,
      fades: true,
    },
    reducedMotion: shortFade,
  };
}

interface Barrier {
  barrierLabel: string;
  barrierColor: string;
}

/** A question in the middle of the screen. */
export function dialog<T = void>(
  build: Build<T>,
  { barrierLabel, barrierColor, dismissible }: Barrier & { dismissible?: ValueListenable<boolean> },
): MotionRoute<T> {
  return {
    build,
    role: 'alertdialog',
    opaque: false,
    barrier: { label: barrierLabel, color: barrierColor, dismissible },
    motion: {
      ...shortFade,
      enter: MotionTokens.page,
      exit: 100,
      transform: growFrom(0.97),
      keepsSize: true,
    },
    reducedMotion: shortFade,
  };
}

/** Comes up from below the lower edge. */
export function sheet<T = void>(
  build: Build<T>,
  { barrierLabel, barrierColor }: Barrier,
): MotionRoute<T> {
  return {
    build,
    role: 'dialog',
    opaque: false,
    barrier: { label: barrierLabel, color: barrierColor },
    motion: {
      enter: 400,
      exit: 250,
      curve: MotionTokens.glide,
      transform: (v) => `translateY(${(1 - v) * 110}%)`,
    },
    reducedMotion: shortFade,
  };
}

interface Panel {
  barrierLabel: string;
  placement: PanelPlacement;
}

/** A panel beside the control that opened it; shrinks back when it closes. */
export function popover<T = void>(
  build: Build<T>,
  { barrierLabel, placement, exit = MotionTokens.exit }: Panel & { exit?: number },
): MotionRoute<T> {
  return {
    build,
    role: 'dialog',
    opaque: false,
    barrier: { label: barrierLabel },
    placement,
    motion: {
      ...shortFade,
      enter: MotionTokens.base,
      exit,
      transform: growFrom(0.96),
    },
    reducedMotion: shortFade,
  };
}

/** A short list to choose from, beside the control that opened it. */
export function menu<T = void>(build: Build<T>, panel: Panel): MotionRoute<T> {
  const route = popover(build, panel);
  return { ...route, motion: { ...route.motion, keepsSize: true } };
}

/** For a view that paints its own coming and going from `page.driver`, which runs evenly. */
export function selfMoving<T = void>(
  build: Build<T>,
  {
    barrierLabel,
    enter,
    exit,
    leavesFocus,
  }: { barrierLabel: string; enter: number; exit: number; leavesFocus?: boolean },
): MotionRoute<T> {
  const reducedMotion = { enter: MotionTokens.quick, exit: MotionTokens.quick, curve: linear };
  return {
    build,
    role: 'dialog',
    opaque: false,
    barrier: { label: barrierLabel },
    leavesFocus,
    motion: { enter, exit, curve: linear },
    reducedMotion,
  };
}

function growFrom(scale: number): RouteMotion['transform'] {
  return (v) => `scale(${scale + (1 - scale) * v})`;
}
