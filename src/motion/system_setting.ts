/**
 * A wish that the member has told the system, as a media query. It is made once for the whole page: hundreds of
 * views ask, and making a query is slow.
 */
export function systemSetting(media: string) {
  let query: MediaQueryList | undefined;
  const made = () => {
    query ??= matchMedia(media);
    return query;
  };
  return {
    read: (): boolean => made().matches,
    listen: (onChange: () => void): (() => void) => {
      made().addEventListener('change', onChange);
      return () => made().removeEventListener('change', onChange);
    },
  };
}
