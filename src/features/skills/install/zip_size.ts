/**
 * Formats byte counts in steps of 1024 and words the error for oversized packages.
 */
const kilobyte = 1024;
const megabyte = kilobyte * kilobyte;

/**
 * Comes to 5,242,880 bytes; a zip of exactly that size still passes.
 */
const largestZip = 5 * megabyte;

export function formatBytes(bytes: number): string {
  if (bytes < kilobyte) return `${bytes} B`;
  if (bytes < megabyte) return `${(bytes / kilobyte).toFixed(1)} KB`;
  return `${(bytes / megabyte).toFixed(1)} MB`;
}

/** Why a package of this size cannot be installed. */
export function sizeError(bytes: number): string | undefined {
  if (bytes <= largestZip) return undefined;
  return `zip 包超过 ${formatBytes(largestZip)} 上限（当前 ${formatBytes(bytes)}），请精简后重新打包`;
}
