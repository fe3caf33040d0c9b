import { createServer } from 'vite';
import { startServer } from '../server/start_server';

/** The app with hot reload in front of a local server, and `/gallery` with the shared widgets. */
const api = await startServer({ port: 0 });
const vite = await createServer({
  server: {
    port: Number(process.env.PORT || 5180),
    host: process.env.HOST || 'localhost',
    proxy: {
      '^/(api|uploads)/': api.url,
      '/ws/client': { target: api.url, ws: true },
    },
  },
});
await vite.listen();
vite.printUrls();
console.log('  Accounts: demo, demo2; password: demo1234\n  Widgets:  /gallery');
