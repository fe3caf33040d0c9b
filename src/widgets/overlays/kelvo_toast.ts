import type { ReactElement } from 'react';
import { ValueNotifier } from '../../core/notifier';
import type { KelvoLineIconKind } from '../icons/line_icon';

export interface ToastOptions {
  /** Draws the icon in the colour of failures. */
  readonly failed?: boolean;
  /** A button on the toast, which then stays for 5 s. */
  readonly action?: { readonly label: string; readonly run: () => void };
  /** Distance above the lower edge of the window; above the tab bar when absent. */
  readonly bottom?: number;
  /** False keeps the toast where it is, even over an open sheet. */
  readonly aboveSheet?: boolean;
}

export interface Toast extends ToastOptions {
  readonly id: number;
  readonly icon: KelvoLineIconKind | ReactElement;
  readonly text: string;
}

/** The pill on screen. Its toast may be replaced in place. */
export interface ToastPill {
  /** Another number is another pill, which comes in anew. */
  readonly round: number;
  readonly toast: Toast;
  /** The distance that its first toast asked for. */
  readonly bottom: number | undefined;
  readonly leaving: boolean;
}

export interface ToastCover {
  /** The toasts float above `top`, counted from the lower edge of the window. */
  rise(top: number): void;
  end(): void;
}

/** Milliseconds for which a toast without an action shows. */
export const plainTime = 2000;
const actionTime = 5000;

/**
 * Short reports over the app: at most one is on screen. A plain toast never pushes aside one that still offers
 * its action, but waits for it. `KelvoToastHost` shows them; views reach it with `useToast()`.
 */
export class KelvoToast {
  readonly pill = new ValueNotifier<ToastPill | undefined>(undefined);
  /** How far the open sheet reaches above the lower edge of the window; 0 without one. */
  readonly sheetTop = new ValueNotifier(0);
  readonly #covers: { top: number }[] = [];
  #lastId = 0;
  #rounds = 0;
  #queued: Toast | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** Returns the toast's id, for `retractAction`. */
  show(icon: Toast['icon'], words: string, options: ToastOptions = {}): number {
    // Reasons come as whole sentences for the pages that show them, too; no toast ends with a full stop.
    const text = words.replace(/。$/, '');
    const toast: Toast = { aboveSheet: true, ...options, id: ++this.#lastId, icon, text };
    const live = this.pill.value;
    if (!live || live.leaving) this.#present(toast);
    else if (live.toast.action && !toast.action) this.#queued = toast;
    else this.#replace(live, toast);
    return toast.id;
  }

  /** Ends the offer of a toast's action: its time is over, or it was taken elsewhere. */
  retractAction(id: number): void {
    const live = this.pill.value;
    if (live?.toast.id !== id || !live.toast.action) return;
    if (this.#queued) this.#replace(live, this.#queued);
    else this.pill.value = { ...live, toast: { ...live.toast, action: undefined } };
  }

  /** Takes the toast away at once, and the one that waits. */
  dismiss(): void {
    clearTimeout(this.#timer);
    this.#queued = undefined;
    this.pill.value = undefined;
  }

  /** The member took the action of the toast on screen. */
  takeAction(): void {
    const live = this.pill.value;
    if (!live?.toast.action || live.leaving) return;
    live.toast.action.run();
    if (this.pill.value?.toast.id === live.toast.id) this.#leave();
  }

  /** For the host: the exit of a pill has been played. */
  gone(round: number): void {
    if (this.pill.value?.round !== round) return;
    this.pill.value = undefined;
    if (this.#queued) this.#present(this.#queued);
  }

  /** For whatever covers the lower part of the window; the newest counts. */
  cover(): ToastCover {
    const cover = { top: 0 };
    const update = () => {
      this.sheetTop.value = this.#covers.at(-1)?.top ?? 0;
    };
    this.#covers.push(cover);
    return {
      rise: (top) => {
        cover.top = top;
        update();
      },
      end: () => {
        const index = this.#covers.indexOf(cover);
        if (index >= 0) this.#covers.splice(index, 1);
        update();
      },
    };
  }

  dispose(): void {
    this.dismiss();
    this.pill.dispose();
    this.sheetTop.dispose();
  }

  #present(toast: Toast): void {
    this.#queued = undefined;
    const { bottom } = toast;
    this.pill.value = { round: ++this.#rounds, toast, bottom, leaving: false };
    this.#arm(toast);
  }

  #replace(live: ToastPill, toast: Toast): void {
    this.#queued = undefined;
    this.pill.value = { ...live, toast };
    this.#arm(toast);
  }

  #arm(toast: Toast): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#leave(), toast.action ? actionTime : plainTime);
  }

  #leave(): void {
    clearTimeout(this.#timer);
    const live = this.pill.value;
    if (live && !live.leaving) this.pill.value = { ...live, leaving: true };
  }
}
