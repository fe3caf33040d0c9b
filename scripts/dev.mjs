import { ensurePackages } from './packages.mjs';
import { ensurePort, serve } from './serve.mjs';

await ensurePort({ orNext: true });
ensurePackages();
await serve('scripts/dev_server.ts');
