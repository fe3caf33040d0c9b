import { ValueNotifier } from '../core/notifier';

/**
 * A wish that the member has told the system, as a media query. It is made, and listened to, once for the whole
 * page: hundreds of views ask, and each would cost the browser time.
 */
export function systemSetting(media: string) {
  let setting: ValueNotifier<boolean> | undefined;
  const made = () => {
    setting ??= follow(matchMedia(media));
    return setting;
  };
  return {
    read: (): boolean => made().value,
    listen: (onChange: () => void): (() => void) => made().listen(onChange),
  };
}

function follow(query: MediaQueryList): ValueNotifier<boolean> {
  const matches = new ValueNotifier(query.matches);
  query.addEventListener('change', () => {
    matches.value = query.matches;
  });
  return matches;
}
