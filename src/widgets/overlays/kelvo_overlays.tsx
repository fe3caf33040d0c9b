import type { ReactNode } from 'react';
import type { ValueListenable } from '../../core/notifier';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { useRootStack } from '../../motion/pages/page_context';
import type { PageEntry, PageStack } from '../../motion/pages/page_stack';
import { type KelvoGlassKind, KelvoGlassSurface } from '../glass/glass_surface';
import { ActionAlert, type ActionAlertText } from './action_alert';
import type { AlertAction } from './alert_action';
import { ConfirmAlert, type ConfirmText } from './confirm_alert';
import { closeTime, openTime } from './context_menu/context_menu_motion';
import { ContextMenuView, type KelvoContextMenu } from './context_menu/context_menu_view';
import { ObjectAlert } from './object_alert';
import { type OverlayHost, useOverlayHost } from './overlay_context';
import { overlayFrameOf } from './overlay_frame';
import { type Anchor, popoverPlacement } from './popover_placement';
import styles from './sheet.module.css';
import { CardPane, SheetPane } from './sheet_pane';

export interface SheetOptions {
  /** Shows a popover at `anchor`, when there is one, instead of a sheet. Set on tablets. */
  readonly preferPopover?: boolean;
  /** The control that opened the sheet, in the window. */
  readonly anchor?: Anchor;
  readonly glassKind?: KelvoGlassKind;
  /** How far above the keyboard a tablet's sheet floats; 120 when absent. */
  readonly padKeyboardGap?: number;
  /** The sheet stays when the part of the app goes that has opened it: see `MotionRoute`. */
  readonly actsAlone?: boolean;
}

const sheetBarrier = { barrierLabel: 'sheet', barrierColor: 'var(--scrim)' };
/** Also for alerts that a screen opens itself, around a `KelvoAlertFrame`. */
export const alertBarrier = { barrierLabel: 'alert', barrierColor: 'var(--scrim-strong)' };

/** Opens the app's sheets, cards and alerts over everything else. Views reach it with `useOverlays()`. */
export class KelvoOverlays {
  readonly #stack: PageStack;
  readonly #metrics: OverlayHost['metrics'];

  constructor(stack: PageStack, metrics: OverlayHost['metrics']) {
    this.#stack = stack;
    this.#metrics = metrics;
  }

  /** Resolves with what the content gives to `page.pop`. */
  showSheet<T = void>(
    build: (page: PageEntry<T>, isPopover: boolean) => ReactNode,
    { preferPopover, anchor, glassKind = 'sheet', padKeyboardGap, actsAlone }: SheetOptions = {},
  ): Promise<T | undefined> {
    if (preferPopover && anchor) {
      const kind = glassKind === 'thick' ? 'thick' : 'regular';
      return this.#stack.push(
        MotionRoutes.popover<T>(
          (page) => (
            <KelvoGlassSurface glassKind={kind} radius={24} className={styles.popover}>
              {build(page, true)}
            </KelvoGlassSurface>
          ),
          { barrierLabel: 'popover', placement: this.#placementAt(anchor) },
        ),
      );
    }
    const route = MotionRoutes.sheet<T>(
      (page) => (
        <SheetPane glassKind={glassKind} padKeyboardGap={padKeyboardGap}>
          {build(page, false)}
        </SheetPane>
      ),
      sheetBarrier,
    );
    return this.#stack.push({ ...route, actsAlone });
  }

  /** The profile card. `behind` tells whether a further sheet is open over it. */
  showCard<T = void>(
    build: (page: PageEntry<T>) => ReactNode,
    {
      preferPopover,
      anchor,
      behind,
    }: { preferPopover?: boolean; anchor?: Anchor; behind?: ValueListenable<boolean> } = {},
  ): Promise<T | undefined> {
    if (preferPopover && anchor) {
      return this.#stack.push(
        MotionRoutes.popover<T>(
          (page) => (
            <KelvoGlassSurface glassKind="thick" radius={24} className={styles.popoverCard}>
              {build(page)}
            </KelvoGlassSurface>
          ),
          { barrierLabel: 'popover', placement: this.#placementAt(anchor, true), exit: 160 },
        ),
      );
    }
    return this.#stack.push(
      MotionRoutes.sheet<T>(
        // On a tablet without an anchor the card does not step back.
        (page) => <CardPane behind={preferPopover ? undefined : behind}>{build(page)}</CardPane>,
        sheetBarrier,
      ),
    );
  }

  /** Asks before something that cannot be undone; the question goes once there is nothing left `atStake`. */
  confirmDanger(text: ConfirmText, atStake?: ValueListenable<boolean>): Promise<boolean> {
    return this.#ask((page) => <ConfirmAlert page={page} tone="danger" {...text} />, { atStake });
  }

  confirmCaution(text: ConfirmText): Promise<boolean> {
    return this.#ask((page) => <ConfirmAlert page={page} tone="primary" {...text} />);
  }

  /** Shows what will be sent; `run` sends it from within the alert. */
  confirmObject(object: {
    head: ReactNode;
    preview: ReactNode;
    run?: () => Promise<string | undefined>;
  }): Promise<boolean> {
    return this.#ask((page) => <ObjectAlert page={page} {...object} />);
  }

  actionAlert(action: AlertAction, text: ActionAlertText): Promise<boolean> {
    const build = (page: PageEntry<boolean>) => (
      <ActionAlert page={page} action={action} {...text} />
    );
    return this.#ask(build, { actsAlone: true });
  }

  /**
   * Opens a menu beside the item that `KelvoContextMenuPress` lifted, and resolves once it has gone again. An open
   * keyboard stays: without it the page would move away beneath the item.
   */
  async showContextMenu<T>(menu: KelvoContextMenu<T>): Promise<T | undefined> {
    if (menu.items.length === 0) return undefined;
    const { value: pressed } = this.#metrics;
    const overKeyboard = pressed.keyboard > 0;
    const page = this.#stack.open(
      MotionRoutes.selfMoving<T>((page) => <ContextMenuView page={page} menu={menu} />, {
        barrierLabel: '关闭菜单',
        enter: openTime,
        exit: closeTime,
        leavesFocus: overKeyboard,
      }),
    );
    // The back key puts only the keyboard away, though it was meant for the menu. A turned window moves the item.
    const stop = this.#metrics.listen(({ width, keyboard }) => {
      if ((overKeyboard && keyboard === 0) || width !== pressed.width) page.pop();
    });
    const result = await page.result;
    stop();
    await page.gone;
    return result;
  }

  /** False also when the member just left. */
  async #ask(
    build: (page: PageEntry<boolean>) => ReactNode,
    { atStake, actsAlone }: { atStake?: ValueListenable<boolean>; actsAlone?: boolean } = {},
  ): Promise<boolean> {
    const route = { ...MotionRoutes.dialog<boolean>(build, alertBarrier), actsAlone };
    const answer = await this.#stack.ask(route, atStake);
    return answer ?? false;
  }

  #placementAt(anchor: Anchor, fits = false) {
    return popoverPlacement(anchor, overlayFrameOf(this.#metrics.value), { fits });
  }
}

export function useOverlays(): KelvoOverlays {
  const { metrics } = useOverlayHost();
  return new KelvoOverlays(useRootStack(), metrics);
}
