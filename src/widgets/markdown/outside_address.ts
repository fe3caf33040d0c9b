const schemes = ['http:', 'https:', 'ftp:', 'mailto:', 'tel:'];

/** The address, if it is one that leads out of the app; any other must not be followed. */
export function outsideAddress(text: string): string | undefined {
  if (!URL.canParse(text)) return undefined;
  const { protocol, href } = new URL(text);
  return schemes.includes(protocol) ? href : undefined;
}
