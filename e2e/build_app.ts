import { build } from 'vite';

/** Journeys run against the app as it is shipped. */
export default async function buildApp() {
  await build({ logLevel: 'warn' });
}
