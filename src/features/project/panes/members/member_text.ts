/*
 * Holds the wording of the members tab, with names and times filled in by small functions without
 * state.
 */
import * as TimeStampUtil from '../../../../core/time_stamp_util';

/*
 * What the tab with a project's members says, read as `MemberText.joinedAt(ms)`.
 */

export const joinedAt = (ms: number) => `加入于 ${TimeStampUtil.formatDateTime(ms)}`;
export const ownedBy = (name: string) => `所属 ${name}`;
export const removeAria = (name: string) => `将「${name}」移出项目…`;
export const removeTitle = (name: string) => `将「${name}」移出项目？`;
export const leaveTitle = (projectName: string) => `退出项目「${projectName}」？`;

export const leaveMessage =
  '你的职责和本地环境会一起删除，也不再经成员身份带上项目背景。如果你还在绑定群里，仍能看到这个项目；不在的话，它会从你的项目列表里消失。';

/**
 * For an agent the sentence names the duty alone as lost; for a human, the local environment as
 * well.
 */
export function removeMessage(isAgent: boolean): string {
  const lost = isAgent ? '职责' : '职责和本地环境';
  return `TA 的${lost}会一起删除，也不再经成员身份带上项目背景。如果 TA 还在绑定群里，仍能看到这个项目。`;
}
