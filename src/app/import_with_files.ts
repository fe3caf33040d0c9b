/** By path, with what is still to be waited for. Those of the start page are there when this runs. */
const asked = new Map<string | null, Promise<unknown> | undefined>(
  Array.from(document.querySelectorAll('script[src], link[href]'), (element) => [
    element.getAttribute('src') ?? element.getAttribute('href'),
    undefined,
  ]),
);
const lostStyles = new Map<string, HTMLLinkElement>();

/** What the build puts around each `import()`: asks for all files of a screen at once, and waits for its styles. */
export async function importWithFiles<Module>(
  importModule: () => Promise<Module>,
  files: readonly string[],
): Promise<Module> {
  const paths = files.map((file) => `/${file}`);
  // The browser never asks again for a module that failed once: without a network, only what is on the device is tried.
  if (!navigator.onLine) await Promise.all(paths.map((path) => fetch(path)));
  await Promise.all(paths.map(askFor));
  return importModule();
}

function askFor(path: string): Promise<unknown> | undefined {
  if (asked.has(path)) return asked.get(path);
  const link = document.createElement('link');
  const isStyle = path.endsWith('.css');
  link.rel = isStyle ? 'stylesheet' : 'modulepreload';
  link.href = path;
  const coming = isStyle
    ? new Promise((resolve, reject) => {
        link.onload = resolve;
        link.onerror = () => {
          asked.delete(path);
          lostStyles.set(path, link);
          reject(new Error(`Failed to fetch ${path}`));
        };
      })
    : undefined;
  asked.set(path, coming);
  // Styles that load later have the last word: they stand behind the start page's, which are in its body, and keep their
  // place when they come at a second try.
  const lost = lostStyles.get(path);
  if (lost) lost.replaceWith(link);
  else document.body.append(link);
  return coming;
}
