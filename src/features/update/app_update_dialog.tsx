/*
 * Draws the update dialog for the current step of the update center: offer, permission, download,
 * failure, ready to install, or no download available. `faceOf` turns the state into title, texts
 * and buttons, and the buttons call back into the center, whose next state brings the next face.
 * The dialog holds no progress of its own, only the last state worth showing. A forced offer loses
 * the buttons that would put the update off.
 */
import { type ReactNode, useState } from 'react';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import { useZh } from '../../core/use_zh';
import * as PlatformProviders from '../../data/platform_providers';
import type { AppUpdateCenter } from '../../data/update/app_update_center';
import type { AppUpdateOffer } from '../../data/update/app_update_rule';
import type { AppUpdateState } from '../../data/update/app_update_state';
import { usePopGuard } from '../../motion/pages/page_context';
import { type KelvoAlertAction, KelvoAlertFrame } from '../../widgets/overlays/alert_frame';
import styles from './app_update_dialog.module.css';
import * as AppUpdateText from './app_update_text';

/** The dialog of the update, whatever it has to say. It keeps its last words while it leaves. */
export function AppUpdateDialog({ center }: { center: AppUpdateCenter }) {
  const zh = useZh();
  const host = useProvider(PlatformProviders.host);
  const state = useValue(center);
  // The center may clear its box before the dialog has finished leaving. Only states with both a
  // box and an offer are taken over, so the old text stays until then.
  const [shown, setShown] = useState(state);
  // Setting state during render makes React render again at once. The comparison with `shown` ends
  // this after one extra pass.
  if (state !== shown && state.box && state.offer) setShown(state);
  // Uses the live state, not `shown`. The callback closes nothing: it asks the host to put the app
  // into the background.
  usePopGuard(
    state.offer?.forced !== true,
    () => void host.call('kelvo_mobile/root_back', 'moveTaskToBack'),
  );
  const { box, offer, permError, failure } = shown;
  if (!offer) return null;
  const { slot, ...face } = faceOf(shown, offer, center, zh);
  // The key is made of the parts that switch the layout or the texts. `received` is left out, so
  // progress during a download does not change it.
  return (
    <KelvoAlertFrame {...face} sizeKey={[box, offer.forced, permError, failure].join('|')}>
      {slot}
    </KelvoAlertFrame>
  );
}

interface Face {
  readonly title: string;
  readonly body?: string;
  readonly error?: string;
  readonly slot?: ReactNode;
  readonly actions: readonly KelvoAlertAction[];
}

function faceOf(
  state: AppUpdateState,
  { version, forced }: AppUpdateOffer,
  center: AppUpdateCenter,
  zh: boolean,
): Face {
  const button = (
    [chinese, english]: readonly [string, string],
    run: () => unknown,
    primary = false,
  ): KelvoAlertAction => ({
    label: zh ? chinese : english,
    primary,
    // `void` drops the result, so a button does not wait for what the center starts.
    onClick: () => void run(),
  });
  // An empty array for a forced offer, so that spreading it below adds no button.
  const later = forced ? [] : [button(['稍后', 'Later'], () => center.close())];
  const browser = button(['用浏览器下载', 'Download in Browser'], () => center.browser());
  const required = zh ? '需要更新' : 'Update Required';
  switch (state.box) {
    case 'perm':
      return {
        title: zh ? '允许启屿安装更新' : 'Allow Quenlo to Install Updates',
        body: zh
          ? '在设置里打开「允许来自此来源的应用」，回来后会自动继续。'
          : 'Turn on “Allow from this source” in Settings. The update continues when you come back.',
        error: state.permError
          ? zh
            ? '安装权限还没打开。'
            : 'Install permission is still off.'
          : undefined,
        actions: [
          button(['去设置', 'Open Settings'], () => center.openSettings(), true),
          browser,
          ...later,
        ],
      };
    // Cancelling is offered for a forced update as well, but hiding is not. Hiding calls `close`,
    // not `cancelDownload`, so it is a different request to the center.
    case 'dl':
      return {
        title: AppUpdateText.dlTitle(version, zh),
        slot: <ProgressRow {...state} />,
        actions: [
          button(['取消', 'Cancel'], () => center.cancelDownload()),
          ...(forced ? [] : [button(['后台下载', 'Hide'], () => center.close())]),
        ],
      };
    case 'fail':
      return {
        title: zh ? '下载失败' : 'Download Failed',
        error: AppUpdateText.failureText(state, zh),
        actions: [button(['重试', 'Try Again'], () => center.update(), true), browser, ...later],
      };
    case 'ready':
      return {
        title: AppUpdateText.readyTitle(version, zh),
        actions: [...later, button(['安装', 'Install'], () => center.install(), true)],
      };
    case 'nourl':
      // A forced offer without a download has no buttons at all, since there is nothing to start
      // and it may not be put off.
      if (forced) {
        const body = zh
          ? '当前版本已停用，新版本暂时还不能下载，请稍后再打开启屿。'
          : 'This version is no longer supported, and the update isn’t available to download yet. ' +
            'Open Quenlo again later.';
        return { title: required, body, actions: [] };
      }
      return {
        title: AppUpdateText.newTitle(version, zh),
        body: zh
          ? '这个版本暂时还不能下载，稍后再试。'
          : 'This version isn’t available to download yet. Try again later.',
        actions: [button(['好', 'OK'], () => center.close())],
      };
    // Any box without a case of its own lands here and offers the update. The body is given only
    // when forced, to tell why the app cannot go on.
    default:
      return {
        title: forced ? required : AppUpdateText.newTitle(version, zh),
        body: forced ? AppUpdateText.forceBody(version, zh) : undefined,
        actions: [...later, button(['更新', 'Update'], () => center.update(), true)],
      };
  }
}

/**
 * The bar needs a known total above zero, which also rules out a division by zero; otherwise only
 * the byte text is shown. The share is kept between 0 and 1: 3 of 12 MB scales the bar to 0.25 of
 * its width, and more bytes than the total still give 1.
 */
function ProgressRow({ received, total }: Pick<AppUpdateState, 'received' | 'total'>) {
  return (
    <div className={styles.progress}>
      {total !== undefined && total > 0 && (
        <div className={styles.track}>
          <div style={{ scale: `${Math.min(1, Math.max(0, received / total))} 1` }} />
        </div>
      )}
      <span>{AppUpdateText.dlBytes(received, total)}</span>
    </div>
  );
}
