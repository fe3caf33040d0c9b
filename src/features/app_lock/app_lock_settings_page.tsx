/*
 * Lets the member turn the app lock on or off, change the PIN and choose biometric unlock. The
 * page draws rows from the lock's state, and a hook supplies that state with one handler per row.
 * Each handler runs under a shared guard, asks what it must through a sheet or dialog, and then
 * calls the lock, whose new state redraws the rows. Opening the page also seats the lock over the
 * app.
 */
import { useContext, useEffect, useRef } from 'react';
import { ContainerContext, useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import { appLock, appLockPlatform } from '../../data/app_lock/app_lock_providers';
import * as PlatformProviders from '../../data/platform_providers';
import { FoldReveal } from '../../motion/fold';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { useRootStack } from '../../motion/pages/page_context';
import { KelvoAlertFrame } from '../../widgets/overlays/alert_frame';
import { alertBarrier, useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useToast } from '../../widgets/overlays/overlay_context';
import { ContactsNavScaffold } from '../../widgets/pages/contacts_nav_scaffold';
import { KelvoGroupRow } from '../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../widgets/rows/group_section';
import { seatAppLock } from './app_lock_layers';
import styles from './app_lock_settings_page.module.css';
import { useAppLockText } from './app_lock_text';
import { showPinSheet } from './pin/pin_sheet';
import { warnOf } from './warn_of';

/** Where the member turns the lock on and off, and chooses how to unlock. */
export function AppLockSettingsPage() {
  const { state, text, tapLock, tapBiometric, changePin } = useAppLockSettings();
  const { enabled, biometric, biometricOn } = state;
  const unready = {
    notEnrolled: text.in('未录入', 'Not Set Up'),
    noPermission: text.in('未允许', 'Not Allowed'),
  };
  // With a problem the row shows these words in place of its switch. `lockedOut` is not among
  // them, so the switch stays and can still be turned off.
  const problem =
    biometric === 'notEnrolled' || biometric === 'noPermission' ? unready[biometric] : undefined;
  return (
    <ContactsNavScaffold title={text.in('应用锁', 'App Lock')} titleAlways grouped>
      <div className={styles.groups}>
        <KelvoGroupSection
          footer={text.in(
            '离开启屿满 30 秒，回来时需要解锁。',
            'After you’ve been away from Quenlo for 30 seconds, you’ll need to unlock it.',
          )}
        >
          <KelvoGroupRow
            title={text.in('应用锁', 'App Lock')}
            switchValue={enabled}
            data-testid="app-lock-row-switch"
            onClick={tapLock}
          />
        </KelvoGroupSection>
        <FoldReveal open={enabled && biometric !== 'unsupported'} dropWhenClosed>
          <KelvoGroupSection>
            <KelvoGroupRow
              title={text.of('bioRow')}
              value={problem}
              switchValue={problem ? undefined : biometricOn}
              data-testid="app-lock-row-bio"
              onClick={tapBiometric}
            />
          </KelvoGroupSection>
        </FoldReveal>
        <FoldReveal open={enabled} dropWhenClosed>
          <KelvoGroupSection>
            <KelvoGroupRow
              title={text.in('修改解锁密码', 'Change PIN')}
              chevron
              data-testid="app-lock-row-change"
              onClick={changePin}
            />
          </KelvoGroupSection>
        </FoldReveal>
      </div>
    </ContactsNavScaffold>
  );
}

function useAppLockSettings() {
  const lock = useProvider(appLock);
  const platform = useProvider(appLockPlatform);
  const state = useValue(lock);
  const text = useAppLockText(state.biometricKind);
  const overlays = useOverlays();
  const toast = useToast();
  const stack = useRootStack();
  useFreshLock();

  // A ref, because it changes at once: two taps before the next render would both read the same
  // old state.
  const running = useRef(false);
  /** One at a time: what is tapped meanwhile was meant for something else. */
  const run = (action: () => Promise<unknown>) => () => {
    if (running.current) return;
    running.current = true;
    // The reset comes after the catch, so it happens on failure too; without it one failed action
    // would leave the rows deaf to every later tap.
    action()
      .catch(warnOf)
      .finally(() => {
        running.current = false;
      });
  };

  const tapLock = run(async () => {
    // Turning off takes a verified PIN first. A sheet closed without a result leaves the lock on.
    if (state.enabled) {
      if (await showPinSheet(overlays, 'verify')) await lock.disable();
      return;
    }
    if (!isSecureContext) {
      // The browser offers nothing there to keep a PIN with.
      const words = text.in(
        '这个地址不是 https，不能打开应用锁',
        'This address isn’t https, so App Lock can’t be turned on.',
      );
      toast.show('alert', words, { failed: true });
      return;
    }
    const created = await showPinSheet(overlays, 'create');
    // Stops when the sheet gave no PIN or the lock could not be enabled, so biometrics are never
    // switched on without a working PIN behind them.
    if (!created?.pin || !(await lock.enable(created.pin))) return;
    // Reads `lock.value`, as `state` is still the snapshot from the render in which the row was
    // tapped. Where biometrics are available they come on together with the lock.
    if (lock.value.biometric === 'available') await lock.setBiometricOn(true);
  });

  const changePin = run(async () => {
    // No PIN is taken from the result here; it just tells whether to confirm the change.
    if (await showPinSheet(overlays, 'change')) {
      toast.show('ok', text.in('解锁密码已修改', 'PIN changed'));
    }
  });

  const offerSettings = async (title: string, message: string) => {
    const confirmLabel = text.in('去设置', 'Open Settings');
    const cancelText = text.in('取消', 'Cancel');
    if (await overlays.confirmCaution({ title, message, confirmLabel, cancelText })) {
      await platform.openSettings();
    }
  };
  const inform = (title: string, body: string) =>
    stack.push(
      MotionRoutes.dialog((page) => {
        const ok = { label: text.in('好', 'OK'), primary: true, onClick: () => page.pop() };
        return <KelvoAlertFrame title={title} body={body} actions={[ok]} />;
      }, alertBarrier),
    );
  // `unsupported` has no case, since the row is folded away then.
  const tapBiometric = run(async () => {
    switch (state.biometric) {
      case 'available':
        return lock.setBiometricOn(!state.biometricOn);
      case 'notEnrolled': {
        // Android gets a button that opens the settings; the other kinds get an alert with the way
        // described in words and a plain OK.
        const tell = state.biometricKind === 'android' ? offerSettings : inform;
        return tell(text.of('noneTitle'), text.of('noneBody'));
      }
      case 'noPermission':
        return offerSettings(
          text.in('启屿没有使用面容 ID 的权限', 'Quenlo Can’t Use Face ID'),
          text.in(
            '在「设置」>「启屿」里打开「面容 ID」。',
            'Turn on Face ID in Settings > Quenlo.',
          ),
        );
      case 'lockedOut':
        // Turning off works even while the sensor is locked out; turning on is refused with a
        // toast.
        if (state.biometricOn) return lock.setBiometricOn(false);
        return toast.show('alert', text.of('toastBioLocked'), { failed: true });
    }
  });
  return { state, text, tapLock, tapBiometric, changePin };
}

/** From here on a lock may come, and the member may return from the device's settings with a new finger. */
function useFreshLock(): void {
  const container = useContext(ContainerContext);
  const lifecycle = useProvider(PlatformProviders.lifecycle).state;
  useEffect(() => {
    if (!container) return;
    // Seating changes a value the host renders from, so it belongs in an effect and not in the
    // render. Repeating it on a later visit is harmless, as the first entry is kept.
    const lock = seatAppLock(container);
    const refresh = () => void lock.refreshBiometric().catch(warnOf);
    refresh();
    // The unsubscribing function is the effect's cleanup. Coming back from the device's settings
    // resumes the app, and the refresh then updates the biometric row without the page being
    // reopened.
    return lifecycle.listen((state) => state === 'resumed' && refresh());
  }, [container, lifecycle]);
}
