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

export default defineConfig({
  plugins: [react({ compiler: true }), gallery],
  // The app is used in current phone browsers and their web views.
  build: {
    target: 'chrome123',
    outDir: 'dist',
    rolldownOptions: {
      output: {
        // The first screen is one file. Left alone, the bundler cuts one for each set of screens that share something,
        // and the first screen would fetch dozens.
        codeSplitting: { groups: [{ name: 'start', tags: ['$initial'] }] },
      },
    },
  },
});
