// Starts the stand-in for the online services: npm run services -- --data DIR --fault cloud:lost:5
import { run } from '../run.mjs';

await run(new URL('main.ts', import.meta.url));
