import { once } from 'node:events';
import { createServer } from 'node:net';
import { root } from './packages.mjs';

const { ppid } = process;

/** Who cannot have the port is told so at once, not after the build. `orNext`: Vite looks for a free one itself. */
export async function ensurePort({ orNext = false } = {}) {
  const port = process.env.PORT || 5180;
  const host = process.env.HOST || 'localhost';
  // A browser takes either of the last two for `localhost`, and would find there whoever has the port.
  for (const address of [host, '127.0.0.1', '::1']) {
    try {
      const probe = createServer();
      await once(probe.listen(Number(port), address), 'listening');
      probe.close();
    } catch ({ code }) {
      const isTaken = code === 'EADDRINUSE';
      if (isTaken ? orNext : address !== host) continue;
      console.error(
        isTaken
          ? `Port ${port} is taken: set PORT to another one.`
          : `The server can't listen on port ${port} of ${host} (${code}): change PORT or HOST.`,
      );
      process.exit(1);
    }
  }
}

/** Runs a server in this process: whoever ends the one ends the other. */
export async function serve(path) {
  endWithNpm(Number(process.argv[2]));
  process.chdir(root);
  await import('tsx');
  await import(`../${path}`);
}

/**
 * Whoever ends npm by its process id may end it alone, or the shell between the two. The scripts in `package.json` name
 * that id, except on Windows.
 */
function endWithNpm(npm) {
  if (!npm) return;
  const watch = () => {
    try {
      process.kill(npm, 0);
      if (process.ppid === ppid) return;
    } catch {}
    process.exit();
  };
  setInterval(watch, 1000).unref();
}
