// Starts a simulated machine: npm run machine -- --model Marlo --speed 20
import { run } from '../run.mjs';

await run(new URL('main.ts', import.meta.url));
