import { asText } from './wire_json';

/** They turn the direction of reading: with one, "photo" + U+202E + "gnp.apk" looks like a picture. */
const directionControls = /[\u202a-\u202e\u2066-\u2069]/g;

/** Reads the name of a file as what it is shown and saved under. */
export function asFileName(value: unknown): string | undefined {
  return asText(value)?.replace(directionControls, '');
}
