export const appVersion = '0.1.34';

/** True when the member reads Chinese rather than English, by the order of the device's languages. */
export function isZh(locales: readonly string[]): boolean {
  const languages = locales.map((locale) => locale.split('-')[0]?.toLowerCase());
  return languages.find((language) => language === 'zh' || language === 'en') === 'zh';
}

export function brandName(zh: boolean): string {
  return zh ? '启屿' : 'Quenlo';
}

export function versionLabelFor(zh: boolean): string {
  return `${brandName(zh)} v${appVersion}`;
}
