const schemes = ['http:', 'https:', 'ftp:', 'mailto:', 'tel:'];

/** The address, if it is one that leads out of the app; any other must not be followed. */
export function outsideAddress(text: string): string | undefined {
  // Chromium before 120 has no `URL.canParse`.
  try {
    const { protocol, href } = new URL(text);
    return schemes.includes(protocol) ? href : undefined;
  } catch {
    return undefined;
  }
}
