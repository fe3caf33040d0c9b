/*
 * What is asked before a task is cancelled, read as `CancelText.all(3)`. `total` counts the tasks that wait for it, and
 * among them its unfinished `children`, which are always cancelled with it.
 */

export const title = (taskTitle: string) => `取消任务「${taskTitle}」？`;

export function body(children: number): string {
  const own = '取消后该任务不再执行；负责人为数字同事时会自动唤醒其项目队列中的下一个任务。';
  return children > 0 ? `${own}挂在它下面的 ${children} 个未完成子任务会一起取消。` : own;
}

export function lead(total: number, children: number): string {
  return children > 0
    ? `下面是一起取消会带上的 ${total} 张，其中 ${children} 张是它的子任务：`
    : `还没开工的 ${total} 张在等它：`;
}

export const more = (rest: number) => `另外 ${rest} 张`;
export const all = (total: number) => `一起取消（共 ${total + 1} 张）`;

export function only(total: number, children: number): string {
  const others = total - children;
  return children > 0
    ? `只取消这张和 ${children} 张子任务，\n另 ${others} 张照常开工`
    : `只取消这张，另 ${others} 张照常开工`;
}

export const allDone = (total: number) => `已取消 ${total + 1} 张`;
