import { createContext, type RefObject, useContext, useEffect } from 'react';
import type { Unsubscribe } from '../../core/notifier';
import { asDouble, asMap } from '../../core/wire_json';
import type { HostBridge } from '../../platform/host_bridge';
import { isOutOfReach } from './out_of_reach';
import type { PageEntry, PageStack } from './page_stack';

/** One report of the system's back swipe. */
export interface BackGestureEvent {
  /** Where the finger is, in CSS pixels from the left; absent when the system does not tell. */
  readonly x?: number;
  /** The system's own measure of the swipe, from 0 to 1. */
  readonly progress: number;
  readonly edge: 'left' | 'right';
  /** A key rather than a finger: there is nothing to follow. */
  readonly fromButton?: boolean;
}

/** Where a stack is on screen. */
export interface StackPlace {
  readonly width: number;
  /** Something else lies over it, and is what the member means to leave. */
  readonly blocked: boolean;
}

/** Milliseconds in which a page returns when the swipe is given up. */
const returnTime = 250;

/** Moves the newest page of a stack along with the finger until the system says how the swipe ends. */
export class PredictiveBack {
  readonly #stack: PageStack;
  readonly #place: () => StackPlace;
  #held: { entry: PageEntry; start: BackGestureEvent } | undefined;

  constructor(stack: PageStack, place: () => StackPlace) {
    this.#stack = stack;
    this.#place = place;
  }

  /** False when there is no page that could follow: the swipe is then an ordinary back. */
  start(event: BackGestureEvent): boolean {
    this.cancel();
    const top = this.#stack.layers.value.at(-1);
    if (event.fromButton || this.#stack.muted || top?.phase !== 'standing') return false;
    const { entry } = top;
    if (!entry.route.shiftsBeneath || !entry.canPop || this.#place().blocked) return false;
    this.#held = { entry, start: event };
    this.#stack.drag(entry, this.#leftOnScreen(event, event));
    return true;
  }

  progress(event: BackGestureEvent): void {
    if (!this.#held?.entry.isTop) return;
    this.#stack.drag(this.#held.entry, this.#leftOnScreen(event, this.#held.start));
  }

  commit(): void {
    const held = this.#held;
    this.#held = undefined;
    held?.entry.pop();
  }

  cancel(): void {
    const held = this.#held;
    this.#held = undefined;
    if (held) this.#stack.settle(held.entry, returnTime);
  }

  /** Never quite 0, which would mean that the page has gone. */
  #leftOnScreen(event: BackGestureEvent, start: BackGestureEvent): number {
    const { width } = this.#place();
    let swiped = event.progress;
    if (event.x !== undefined && start.x !== undefined && width > 0) {
      swiped = ((event.x - start.x) * (start.edge === 'right' ? -1 : 1)) / width;
    }
    return Math.min(1, Math.max(0.001, 1 - swiped));
  }
}

/**
 * Takes the system's back swipes from a host app, which calls `start`, `progress`, `commit` and `cancel`, and
 * hands them to the stacks on screen: the one shown last is asked first.
 */
export class BackGestures {
  readonly #followers: PredictiveBack[] = [];
  readonly #goBack: () => void;
  readonly #stop: Unsubscribe;
  #following: PredictiveBack | undefined;

  /** `goBack` does what the back key does, for a swipe that no page follows. */
  constructor(host: Pick<HostBridge, 'listen'>, goBack: () => void) {
    this.#goBack = goBack;
    this.#stop = host.listen('kelvo_mobile/back_gesture', (method, args) => {
      if (method === 'start') this.#start(readEvent(args));
      else if (method === 'progress') this.#following?.progress(readEvent(args));
      else if (method === 'cancel') this.#end()?.cancel();
      else if (method === 'commit') this.#commit();
    });
  }

  add(follower: PredictiveBack): Unsubscribe {
    this.#followers.push(follower);
    return () => this.#followers.splice(this.#followers.indexOf(follower), 1);
  }

  dispose(): void {
    this.#stop();
  }

  #start(event: BackGestureEvent): void {
    this.#following = this.#followers.toReversed().find((follower) => follower.start(event));
  }

  #commit(): void {
    const follower = this.#end();
    if (follower) follower.commit();
    else this.#goBack();
  }

  /** A later commit without a start, as keys send it, must not find this swipe's follower. */
  #end(): PredictiveBack | undefined {
    const follower = this.#following;
    this.#following = undefined;
    return follower;
  }
}

function readEvent(args: unknown): BackGestureEvent {
  const map = asMap(args) ?? {};
  return {
    x: asDouble(map.x),
    progress: asDouble(map.progress) ?? 0,
    edge: map.edge === 'right' ? 'right' : 'left',
    fromButton: map.fromButton === true,
  };
}

export const BackGesturesContext = createContext<BackGestures | undefined>(undefined);

/** Lets the pages of the stack that `view` shows follow the back swipe. */
export function useBackGestures(stack: PageStack, view: RefObject<HTMLElement | null>): void {
  const gestures = useContext(BackGesturesContext);
  useEffect(() => {
    const place = () => ({
      width: view.current?.clientWidth ?? 0,
      blocked: isOutOfReach(view.current),
    });
    return gestures?.add(new PredictiveBack(stack, place));
  }, [gestures, stack, view]);
}
