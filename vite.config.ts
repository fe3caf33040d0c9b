import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

/** `/gallery` shows the developers' page of widgets; it is not part of the built app. */
const gallery: Plugin = {
  name: 'gallery',
  configureServer(server) {
    server.middlewares.use((request, _response, next) => {
      if (request.url?.split('?')[0] === '/gallery') request.url = '/gallery.html';
      next();
    });
  },
};

/**
 * Puts the brand's mark into the page itself, and the styles behind it: it shows before anything else is loaded. The
 * script waits for the styles.
 */
const firstPaint: Plugin = {
  name: 'first-paint',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const [styles = ''] = /<link rel="stylesheet".*>/.exec(html) ?? [];
      return html
        .replace(styles, '')
        .replace('<!--mark-->', readFileSync('src/app/mark.svg', 'utf8'))
        .replace('</body>', `${styles}\n</body>`);
    },
  },
};

/** `import_with_files.ts` takes the place of what Vite puts around each `import()`. */
const importWithFiles: Plugin = {
  name: 'import-with-files',
  transform: {
    filter: { id: /vite\/preload-helper/ },
    handler: () => `export { importWithFiles as __vitePreload } from '/src/app/import_with_files';`,
  },
};

/**
 * Writes the list of files that `public/service_worker.js` keeps on the device, each with its hash. The start page names
 * those of its own files, too: else one that came in half would stay in the browser's cache for good.
 */
const appFiles: Plugin = {
  name: 'app-files',
  apply: 'build',
  generateBundle: {
    // Until then, Vite writes names of files into others.
    order: 'post',
    handler(_options, bundle) {
      const { 'index.html': page, ...others } = bundle;
      if (page?.type !== 'asset') throw new Error('the start page is missing');
      const hashes = Object.fromEntries(
        Object.values(others).map((file) => [
          `/${file.fileName}`,
          hashOf(file.type === 'chunk' ? file.code : file.source),
        ]),
      );
      page.source = `${page.source}`.replace(
        /"(\/assets\/[^"]+)"/g,
        (named, file) => `${named} integrity="${hashes[file]}"`,
      );
      const files = JSON.stringify({ ...hashes, '/': hashOf(page.source) });
      const version = createHash('sha256').update(files).digest('base64').slice(0, 12);
      const source = `export const version = '${version}';\nexport const appFiles = ${files};\n`;
      this.emitFile({ type: 'asset', fileName: 'app_files.js', source });
    },
  },
};

const hashOf = (content: string | Uint8Array) =>
  `sha256-${createHash('sha256').update(content).digest('base64')}`;

export default defineConfig({
  plugins: [react({ compiler: true }), gallery, firstPaint, importWithFiles, appFiles],
  css: {
    postcss: {
      plugins: [
        {
          postcssPlugin: 'older-browsers',
          AtRule: {
            // Chromium 119 crashes when it reads a bare one from its cache again, that is, with each reload.
            'starting-style': (it) => {
              const { parent, source } = it;
              if (parent?.type === 'atrule' && parent.toString().startsWith('@supports')) return;
              it.replaceWith({
                name: 'supports',
                params: '(display: block)',
                nodes: [it.clone()],
                source,
              });
            },
          },
          Declaration: {
            // Chromium before 123 does so in grids alone.
            'align-content': (it) => {
              const { value, parent: rule } = it;
              if (value !== 'center' || rule?.type !== 'rule') return;
              const others = rule.nodes.map(String);
              if (others.some((other) => /^display: (?!block)/.test(other))) return;
              const asGrid = rule.clone({ nodes: [it.clone({ prop: 'display', value: 'grid' })] });
              const params = 'not (field-sizing: content)';
              rule.after({ name: 'supports', params, nodes: [asGrid], source: rule.source });
            },
          },
        },
      ],
    },
  },
  // The oldest browser and web view that the app is whole in: see ARCHITECTURE.md.
  build: {
    target: 'chrome114',
    outDir: 'dist',
    modulePreload: {
      polyfill: false,
      // Vite leaves out the file itself where it is the only one.
      resolveDependencies: (file, files, { hostType }) =>
        hostType === 'js' ? [...new Set([file, ...files])] : files,
    },
    // The largest is loaded on demand; a journey watches the size of the first.
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      // Tells that the compiler takes most of the time, which it may.
      checks: { pluginTimings: false },
      output: {
        // The first screen is one file. Left alone, the bundler cuts one for each set of screens that share something,
        // and the first screen would fetch dozens. What opens the live link is another.
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'] },
            { name: 'live_part', test: /\/(live_part|live_api)\.ts$/ },
          ],
        },
      },
    },
  },
});
