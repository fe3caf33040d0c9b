import type { DecisionSheetItem } from './decision_sheet_state';

const minute = 60_000;

/** How long a decision has waited for the member. */
export function ageText(createdAt: number, now: number): string {
  const minutes = Math.floor((now - createdAt) / minute);
  const hours = Math.floor(minutes / 60);
  if (minutes < 1) return '刚刚';
  if (hours < 1) return `已等 ${minutes} 分钟`;
  return hours < 24 ? `已等 ${hours} 小时` : `已等 ${Math.floor(hours / 24)} 天`;
}

/** What the member has prepared, on one line: the option, their own words, or both. */
export function answerParts({ row, draft }: DecisionSheetItem): {
  readonly picked?: string;
  readonly words?: string;
} {
  const { choice, text } = draft;
  return {
    picked: choice === undefined ? undefined : row.decision.options?.[choice],
    words: text.trim().replaceAll(/\s+/g, ' ') || undefined,
  };
}
