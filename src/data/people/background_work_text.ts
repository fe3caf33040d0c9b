import type { PresenceBackgroundTotal, PresenceBackgroundWork } from '../../protocol/presence';

/** A span of time in whole seconds, minutes or hours. */
export function duration(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / 1000);
  if (seconds < 60) return `${seconds} 秒`;
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return `${minutes} 分钟`;
  const rest = minutes % 60;
  const hours = `${Math.floor(minutes / 60)} 小时`;
  return rest ? `${hours} ${rest} 分钟` : hours;
}

export function status(text: string): string {
  return `工作中 · ${text}`;
}

/** What runs in one channel; none when nothing does. */
export function ofChannel(
  work: readonly PresenceBackgroundWork[] | undefined,
  channelId: string,
): string | undefined {
  return describe(workIn(work, channelId));
}

export function ofTotals(
  totals: readonly PresenceBackgroundTotal[] | undefined,
): string | undefined {
  return describe(totals ?? []);
}

/** When the first of what runs in the channel began. */
export function startedAtOf(
  work: readonly PresenceBackgroundWork[] | undefined,
  channelId: string,
): number | undefined {
  const starts = workIn(work, channelId).map(({ startedAt }) => startedAt);
  return starts.length > 0 ? Math.min(...starts) : undefined;
}

function workIn(work: readonly PresenceBackgroundWork[] | undefined, channelId: string) {
  return (work ?? []).filter((one) => one.channelId === channelId);
}

/** How one kind of work is told: alone, or so many at once. */
const texts: Readonly<Record<string, readonly [one: string, many: (n: number) => string]>> = {
  bash: ['后台命令运行中', (n) => `${n} 条后台命令运行中`],
  image: ['正在生成图片', (n) => `正在生成 ${n} 张图片`],
  video: ['正在生成视频', (n) => `正在生成 ${n} 段视频`],
  speech: ['正在生成语音', (n) => `正在生成 ${n} 段语音`],
  music: ['正在生成音乐', (n) => `正在生成 ${n} 首音乐`],
};
const anyTexts = ['后台任务运行中', (n: number) => `${n} 项后台任务运行中`] as const;

function describe(items: readonly { kind: string; count: number }[]): string | undefined {
  const [first] = items;
  if (!first) return undefined;
  const count = items.reduce((sum, item) => sum + item.count, 0);
  if (items.some((item) => item.kind !== first.kind)) return anyTexts[1](count);
  const known = Object.hasOwn(texts, first.kind) ? texts[first.kind] : undefined;
  const [one, many] = known ?? anyTexts;
  return count === 1 ? one : many(count);
}
