/*
 * Defines the gallery's choices and turns them into a query string and back. The two functions
 * must agree on names and on how a flag is written, or a linked state would open differently.
 */
import type { GlassQuality } from '../widgets/glass/kelvo_glass';

export const themes = ['light dark', 'light', 'dark'] as const;
/**
 * Width, then height, in CSS pixels.
 */
export const devices = { phone: [390, 844], landscape: [844, 390], pad: [1024, 768] } as const;
export const deviceNames = Object.keys(devices) as (keyof typeof devices)[];

/** All of it is in the address, so that a state can be linked to and photographed. */
export interface GallerySettings {
  readonly section: string;
  readonly theme: (typeof themes)[number];
  readonly device: keyof typeof devices;
  readonly glass: GlassQuality;
  readonly reduced: boolean;
  readonly solid: boolean;
}

/**
 * A theme, device or glass that isn't known falls back to its default, but the section is taken as
 * given. A flag is on if its name is there at all, so "reduced=false" turns it on too.
 */
export function readSettings(query: string, firstSection: string): GallerySettings {
  const given = new URLSearchParams(query);
  return {
    section: given.get('section') ?? firstSection,
    theme: themes.find((theme) => theme === given.get('theme')) ?? 'light dark',
    device: deviceNames.find((name) => name === given.get('device')) ?? 'phone',
    glass: (['minimal', 'standard'] as const).find((q) => q === given.get('glass')) ?? 'premium',
    reduced: given.has('reduced'),
    solid: given.has('solid'),
  };
}

/**
 * Flags that are off must be left out, since reading looks only for the name. Dark on a pad with
 * reduced motion gives "?section=Brand&theme=dark&device=pad&glass=premium&reduced=".
 */
export function writeSettings(settings: GallerySettings): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(settings)) {
    if (value !== false) query.set(name, value === true ? '' : value);
  }
  return `?${query}`;
}
