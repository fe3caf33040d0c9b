const longestTitle = 256;

/** What is wrong with a task's title, if anything; `missing` is said of an empty one. */
export function titleTrouble(title: string, missing: string): string | undefined {
  const { length } = title.trim();
  if (length === 0) return missing;
  return length > longestTitle ? `任务标题不超过 ${longestTitle} 字` : undefined;
}
