/*
 * Builds the update texts from a version, byte counts or the update state, with `zh` choosing the
 * language. The functions are pure and keep nothing between calls; sizes are counted in units of
 * 1024 * 1024 bytes and written as MB.
 */
import type { AppUpdateState } from '../../data/update/app_update_state';

/** What the update says, in Chinese or in English. */

const mib = 1024 * 1024;

export function toastUpdated(version: string, zh: boolean): string {
  return zh ? `已更新到 v${version}` : `Updated to ${version}`;
}

export function newTitle(version: string, zh: boolean): string {
  return zh ? `新版本 v${version}` : `Version ${version} Available`;
}

export function dlTitle(version: string, zh: boolean): string {
  return zh ? `正在下载 v${version}` : `Downloading ${version}`;
}

export function readyTitle(version: string, zh: boolean): string {
  return zh ? `v${version} 已下载` : `Version ${version} Downloaded`;
}

export function forceBody(version: string, zh: boolean): string {
  return zh
    ? `当前版本已停用，更新到 v${version} 后才能继续使用。`
    : `This version is no longer supported. Update to ${version} to keep using Quenlo.`;
}

/** In whole megabytes. */
export function dlBytes(received: number, total: number | undefined): string {
  const all = total === undefined ? undefined : Math.round(total / mib);
  // Received bytes are rounded down, so a megabyte counts only when complete, and are capped at
  // the rounded total. With 11.2 received of 10.4 the text is "10 / 10 MB". An unknown total sets
  // no cap.
  const here = Math.min(Math.floor(received / mib), all ?? Number.POSITIVE_INFINITY);
  return all === undefined ? `${here} MB` : `${here} / ${all} MB`;
}

export function failureText(state: AppUpdateState, zh: boolean): string {
  switch (state.failure) {
    case 'link':
      return zh
        ? '下载地址暂时打不开，可以改用浏览器下载。'
        : 'The download link can’t be reached right now. Try your browser instead.';
    case 'space':
      return spaceText(state, zh);
    case 'broken':
      return zh
        ? '安装包不完整，已删掉，请重新下载。'
        : 'The package was incomplete and has been removed. Download it again.';
    // Also covers a state without a failure.
    default:
      return zh
        ? '网络断了，联网后点「重试」接着下。'
        : 'Connection lost. Tap Try Again when you’re online to resume.';
  }
}

/** Asks for 2 MB more than are missing. */
function spaceText({ needBytes, total, received }: AppUpdateState, zh: boolean): string {
  // A reported need of at least one byte wins. Otherwise the rest of the download is taken, and
  // with no total the need is 0, which leads to the text without a number.
  const need = needBytes >= 1 ? needBytes : total === undefined ? 0 : total - received;
  if (need <= 0) {
    return zh
      ? '手机存储空间不够，清理后重试。'
      : 'Not enough storage. Free up some space and try again.';
  }
  // With 17.5 MB needed this gives 18 + 2 = 20.
  const wanted = Math.ceil(need / mib) + 2;
  return zh
    ? `手机存储空间不够，清理出 ${wanted} MB 后重试。`
    : `Not enough storage. Free up ${wanted} MB and try again.`;
}
