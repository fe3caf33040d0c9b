import { ValueNotifier } from '../core/notifier';

/**
 * A wish that the member has told the system, as a media query. It is made, and listened to, once for the whole
 * page: hundreds of views ask, and each would cost the browser time.
 */
export function systemSetting(media: string) {
  let setting: ValueNotifier<boolean> | undefined;
  const made = () => {
    if (setting) return setting;
    const query = matchMedia(media);
    const made = new ValueNotifier(query.matches);
    query.addEventListener('change', () => {
      made.value = query.matches;
    });
    setting = made;
    return made;
  };
  return {
    read: (): boolean => made().value,
    listen: (onChange: () => void): (() => void) => made().listen(onChange),
  };
}
