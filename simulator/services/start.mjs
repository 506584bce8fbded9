// Starts the stand-in for the online services: node simulator/services/start.mjs [port]
import { run } from '../run.mjs';

await run(new URL('main.ts', import.meta.url));
