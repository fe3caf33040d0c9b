import { fileURLToPath } from 'node:url';
import { startServer } from './start_server';

const server = await startServer({
  port: Number(process.env.PORT ?? 5180),
  // Only this machine, unless somebody wants more.
  host: process.env.HOST ?? 'localhost',
  late: Number(process.env.LATE ?? 0),
  staticDir: fileURLToPath(new URL('../dist', import.meta.url)),
});
console.log(`
  Quenlo 启屿  http://localhost:${server.port}
  Accounts     demo and demo2, password demo1234
`);
