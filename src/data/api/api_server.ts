/** The origin that serves the API: the page's own, unless the build names another. */
export function defaultApiServer(): string {
  const named: string | undefined = import.meta.env.VITE_API_SERVER;
  return named ? named.replace(/\/+$/, '') : location.origin;
}
