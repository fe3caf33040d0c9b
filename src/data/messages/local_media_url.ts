/**
 * The media address of the member's own message until its file is uploaded. It names the message,
 * not a place on the device: `MessageRepository.localFileOf` gives the file, and only for a message
 * that the member is sending, whatever addresses others send.
 */
const start = 'file://';

export function wrap(localId: string): string {
  return start + localId;
}

/** The local id of the message whose file it is; undefined for any other address. */
export function unwrap(url: string): string | undefined {
  return url.startsWith(`${start}local-`) ? url.slice(start.length) : undefined;
}
