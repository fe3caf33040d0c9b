/** Texts that last as long as the browser's tab; none where the browser refuses to store anything for a page. */
export function openTabStorage(): Storage | undefined {
  try {
    return sessionStorage ?? undefined;
  } catch {
    return undefined;
  }
}
