/*
 * Starts the server with settings from the environment and prints its address once it is up.
 */
import { fileURLToPath } from 'node:url';
import { startServer } from './start_server';

/**
 * An empty PORT counts as unset too and gives 5180; `??` would turn it into port 0.
 */
const port = Number(process.env.PORT || 5180);
const server = await startServer({
  port,
  // Only this machine, unless somebody wants more.
  host: process.env.HOST || 'localhost',
  late: Number(process.env.LATE ?? 0),
  staticDir: fileURLToPath(new URL('../dist', import.meta.url)),
}).catch((error) => {
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(`Port ${port} is taken: set PORT to another one.`);
  process.exit(1);
});
console.log(`
  Quenlo 启屿  http://localhost:${server.port}
  Accounts     demo and demo2, password demo1234
`);
