import * as FailText from '../../../core/fail_text';
import { formatDateTime } from '../../../core/time_stamp_util';
import type { DeviceView } from '../../../protocol/device';

const longestName = 64;
export const selfOnlineText = '你的账号在这台电脑上还在线。先在那台电脑上退出登录，再来删除。';

export function nameOf({ deviceName, deviceId }: DeviceView): string {
  return deviceName || deviceId;
}

/** Whether the device is there, and how many agents live on it. */
export function statusOf({ online, agentCount = 0, lastSeenAt }: DeviceView): string {
  const parts = [online ? '在线' : '离线'];
  if (agentCount > 0) parts.push(`${agentCount} 位数字同事`);
  if (!online && lastSeenAt > 0) parts.push(formatDateTime(lastSeenAt));
  return parts.join(' · ');
}

/** What is wrong with a new name, which has no white space around it. */
export function nameError(name: string): string | undefined {
  if (!name) return '设备名不能为空';
  return [...name].length > longestName ? `设备名不能超过 ${longestName} 个字` : undefined;
}

/** Why a device with agents on it stays; without a count when that is not known. */
export function hasAgentsText(count: number | undefined): string {
  const agents = count ? ` ${count} 位数字同事` : '数字同事';
  return `这台电脑上还有${agents}。先在同事档案里把他们换到别的电脑，或删除这些同事。`;
}

/** What to think of before a device is deleted. */
export function deleteText({ hasGuide }: DeviceView): string {
  return hasGuide === false
    ? '它会从你的设备列表里消失。以后再在这台电脑上登录，它会重新出现。'
    : '它会从你的设备列表里消失，这台电脑上的引导员会一起注销。以后再在这台电脑上登录，设备和引导员都会重新生成。';
}

export function renameFailed(error: unknown): string {
  return `没能改名：${FailText.reason(error)}`;
}

export function deleteFailed(device: DeviceView, error: unknown): string {
  return `没能删除「${nameOf(device)}」：${FailText.reason(error)}`;
}
