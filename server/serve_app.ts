import { join } from 'node:path';
import fastifyStatic from '@fastify/static';
import type { FastifyInstance } from 'fastify';

/**
 * What the page may load and where from, and that no other page may frame it: whatever slips into it, no foreign
 * script runs and nothing is sent elsewhere. README tells whoever deploys the app.
 */
const policy = [
  "default-src 'self'",
  // The script in index.html; the browser's console tells its new hash after a change.
  "script-src 'self' 'sha256-xsTqoKfboLVKRHRalHuzabsBSzDwNNrSSKlavPgqqgM='",
  "object-src 'none'",
  "base-uri 'none'",
  "frame-ancestors 'none'",
  "img-src 'self' blob: data:",
  "media-src 'self' blob:",
  "connect-src 'self' blob:",
  "style-src 'self' 'unsafe-inline'",
].join('; ');

/** Serves the built app. Hashed assets never change; the page that names them is asked for anew each time. */
export async function serveApp(app: FastifyInstance, root: string): Promise<void> {
  await app.register(fastifyStatic, {
    root,
    cacheControl: false,
    setHeaders: (response, path) => {
      const hashed = path.startsWith(join(root, 'assets'));
      const keeping = hashed ? 'public, max-age=31536000, immutable' : 'no-cache';
      response.setHeader('cache-control', keeping);
      response.setHeader('content-security-policy', policy);
      response.setHeader('referrer-policy', 'no-referrer');
      response.setHeader('x-content-type-options', 'nosniff');
    },
  });
}
