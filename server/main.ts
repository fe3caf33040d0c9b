import { fileURLToPath } from 'node:url';
import { startServer } from './start_server';

const server = await startServer({
  port: Number(process.env.PORT ?? 5180),
  host: '0.0.0.0',
  staticDir: fileURLToPath(new URL('../dist', import.meta.url)),
});
console.log(`
  Kelvo     http://localhost:${server.port}
  Accounts  demo and demo2, password demo1234
`);
