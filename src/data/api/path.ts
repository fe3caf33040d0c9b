/** A request path such as path`/api/channels/${channelId}/hide`; each value in it is percent-encoded. */
export function path(fixed: TemplateStringsArray, ...ids: readonly string[]): string {
  return String.raw({ raw: fixed }, ...ids.map(encodeURIComponent));
}
