import type { OrgSummaryLite } from '../../../protocol/organisation';

/** How large the organisation is; empty unless both is known. */
export function orgCountsText({ memberCount, deptCount }: OrgSummaryLite): string {
  if (memberCount === undefined || deptCount === undefined) return '';
  return `${memberCount} 人 · ${deptCount} 个部门`;
}
