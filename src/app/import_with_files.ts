import { untilItWorks } from '../core/until_it_works';

/** By path, with what is still to be waited for. Those of the start page are there when this runs. */
const asked = new Map<string | null, Promise<unknown> | undefined>(
  Array.from(document.querySelectorAll('script[src], link[href]'), (element) => [
    element.getAttribute('src') ?? element.getAttribute('href'),
    undefined,
  ]),
);
const links = new Map<string, HTMLLinkElement>();

/** How long a file may take, in milliseconds: a connection may be dead without a word. */
const patience = 60_000;

/** What the build puts around each `import()`: has all files of a screen first, so that nothing of it can fail. */
export async function importWithFiles<Module>(
  importModule: () => Promise<Module>,
  files: readonly string[],
): Promise<Module> {
  await Promise.all(files.map((file) => askFor(`/${file}`)));
  return importModule();
}

function askFor(path: string): Promise<unknown> | undefined {
  if (asked.has(path)) return asked.get(path);
  const link = links.get(path) ?? document.createElement('link');
  links.set(path, link);
  const isStyle = path.endsWith('.css');
  // Styles that load later have the last word: they stand behind the start page's, which are in its body. The order is
  // that of asking, whatever comes first.
  if (!link.isConnected) document.body.append(link);
  const coming = fetchFile(path).then(() => {
    link.href = path;
    link.rel = isStyle ? 'stylesheet' : 'modulepreload';
    if (!isStyle) return;
    return new Promise((resolve, reject) => {
      link.onload = resolve;
      link.onerror = () => reject(new Error(`Failed to load ${path}`));
    });
  });
  asked.set(path, coming);
  coming.catch(() => asked.delete(path));
  return coming;
}

/**
 * Brings the file into the browser's cache. The browser never imports again what failed once, so it may only try with
 * the file in hand.
 */
function fetchFile(path: string): Promise<void> {
  const type = path.endsWith('.css') ? 'css' : 'javascript';
  let cache: RequestCache = 'default';
  return untilItWorks(
    async () => {
      const response = await fetch(path, { cache, signal: AbortSignal.timeout(patience) });
      // What a server sent in place of the file may be in the cache, too.
      cache = 'reload';
      await response.arrayBuffer();
      if (!response.ok || !response.headers.get('content-type')?.includes(type)) {
        throw new Error(`Failed to fetch ${path}`);
      }
    },
    (tries) => tries === 3 || !navigator.onLine,
  );
}
