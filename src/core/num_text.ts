/** The number with "," between groups of three digits. */
export function group(n: number): string {
  const digits = String(Math.abs(n)).replace(/\B(?=(\d{3})+$)/g, ',');
  return n < 0 ? `-${digits}` : digits;
}

/** A token count in short: 9,999, 1.2 万, 1,235 万, 1.23 亿. What rounds out of its band falls to the next. */
export function tokens(n: number): string {
  if (n < 10_000) return group(n);
  if (n < 10_000_000) {
    const thousands = Math.round(n / 1000);
    if (thousands < 10_000) return `${(thousands / 10).toFixed(1)} 万`;
  }
  if (n < 100_000_000) {
    const tenThousands = Math.round(n / 10_000);
    if (tenThousands < 10_000) return `${group(tenThousands)} 万`;
  }
  return `${(Math.round(n / 1_000_000) / 100).toFixed(2)} 亿`;
}

/** A duration in whole minutes, hours and days. */
export function duration(ms: number): string {
  const minutes = Math.trunc(ms / 60_000);
  if (minutes < 1) return '不到 1 分钟';
  if (minutes < 60) return `${minutes} 分钟`;
  const hours = Math.trunc(minutes / 60);
  if (hours < 24) return `${hours} 小时 ${minutes - 60 * hours} 分`;
  const days = Math.trunc(hours / 24);
  return `${days} 天 ${hours - 24 * days} 小时`;
}
