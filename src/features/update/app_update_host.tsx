/*
 * Connects the update center to the running app without drawing anything itself. It starts the
 * center, tells it whether the app is in the foreground, and opens or pops the dialog on the root
 * page stack as the center's box comes and goes. The center decides whether there is something to
 * show; this code decides when it may appear. The dialog ref and the `closed` counter work
 * together so that one dialog is open at a time and a needed one can return.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import * as BrandName from '../../core/brand_name';
import { ValueNotifier } from '../../core/notifier';
import { useProvider } from '../../core/use_provider';
import { useRead, useValue } from '../../core/use_value';
import * as PlatformProviders from '../../data/platform_providers';
import type { AppUpdateCenter } from '../../data/update/app_update_center';
import { appUpdateCenter } from '../../data/update/app_update_providers';
import { loadedAppUpdate } from '../../data/update/loaded_app_update';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { useRootStack } from '../../motion/pages/page_context';
import type { PageEntry } from '../../motion/pages/page_stack';
import { inBackground } from '../../platform/app_lifecycle';
import { useToast } from '../../widgets/overlays/overlay_context';
import { AppUpdateDialog } from './app_update_dialog';
import { toastUpdated } from './app_update_text';

/**
 * Also the mark by which `useDialog` knows its own dialog among the entries of the stack.
 */
const barrierLabel = 'update';
const firstCheckDelay = 1000;

/** Looks for updates of the app, and opens their dialog when it disturbs nothing; a forced one does not wait. */
export function AppUpdateHost() {
  const center = useProvider(appUpdateCenter);
  const loaded = useProvider(loadedAppUpdate);
  useEffect(() => {
    loaded.value = center;
  }, [loaded, center]);
  useStart(center);
  const isAway = useIsAway(center);
  useDialog(center, isAway);
  return null;
}

function useStart(center: AppUpdateCenter): void {
  const toast = useToast();
  useEffect(() => {
    void center.startup().then((version) => {
      if (version === undefined) return;
      toast.show('check', toastUpdated(version, BrandName.isZh(navigator.languages)));
    });
    // The first check is delayed by a second but does not wait for `startup` to finish. The
    // cleanup cancels it if the component goes before then.
    const timer = setTimeout(() => void center.check(), firstCheckDelay);
    return () => clearTimeout(timer);
  }, [center, toast]);
}

function useIsAway(center: AppUpdateCenter): boolean {
  const { state } = useProvider(PlatformProviders.lifecycle);
  const isAway = useRead(state, (state) => inBackground(state.value));
  useEffect(() => center.setForeground(!isAway), [center, isAway]);
  return isAway;
}

function useDialog(center: AppUpdateCenter, isAway: boolean): void {
  const stack = useRootStack();
  const metrics = useProvider(PlatformProviders.windowMetrics);
  const dialog = useRef<PageEntry>(undefined);
  // Created once and handed to the route, so an open dialog can stop being dismissible when the
  // offer becomes forced.
  const [dismissible] = useState(() => new ValueNotifier(true));
  /** Counts the dialogs that have gone. */
  const [closed, setClosed] = useState(0);
  const { box, offer } = useValue(center);
  const isWanted = box !== undefined;
  const forced = offer?.forced === true;
  const isTyping = useRead(metrics, (metrics) => metrics.value.keyboard > 0);
  // Looks for see-through pages such as sheets and other dialogs. The update dialog is left out,
  // or it would count as covering itself.
  const isCovered = useRead(stack.entries, () =>
    stack.entries.value.some(({ route }) => !route.opaque && route.barrier?.label !== barrierLabel),
  );
  // Being in the background holds back even a forced offer. An open keyboard or another dialog
  // holds back only an optional one.
  const mayOpen = isWanted && !isAway && (forced || !(isTyping || isCovered));

  useEffect(() => {
    dismissible.value = !forced;
  }, [dismissible, forced]);
  // An effect event sees the latest values without being a dependency of the effect that calls it.
  const open = useEffectEvent(async () => {
    const page = stack.open(
      MotionRoutes.dialog(() => <AppUpdateDialog center={center} />, {
        barrierLabel,
        barrierColor: 'var(--scrim-strong)',
        dismissible,
      }),
    );
    // Set before the first wait, so that a rerun of the effect finds the dialog and does not open
    // a second one.
    dialog.current = page as PageEntry;
    await page.result;
    dialog.current = undefined;
    // Does nothing to a forced one, which then comes back.
    center.close();
    // Clearing a ref causes no render. The counter does, and the effect then opens the dialog
    // again if the box is still set.
    setClosed((count) => count + 1);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a dialog that has gone may have to come back
  useEffect(() => {
    // Only a missing box takes the dialog away. Once it is open, a keyboard or a sheet that makes
    // `mayOpen` false leaves it alone.
    if (!isWanted) dialog.current?.pop();
    else if (mayOpen && !dialog.current) void open();
  }, [isWanted, mayOpen, closed]);
}
