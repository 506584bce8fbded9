/*
 * Runs the services from the command line. It reads the options, starts the simulator and then the
 * broker for plain TCP, adds the faults asked for, writes the simulator's settings to
 * `services.json` in the data folder and prints how to use it all.
 */
import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { startServices } from '.';
import { readFault } from './faults';

const { values } = parseArgs({
  options: {
    // Stored addresses name it, so it stays the same.
    port: { type: 'string', default: '4180' },
    data: { type: 'string', default: path.join(tmpdir(), 'loomwork-services') },
    fault: { type: 'string', multiple: true, default: [] },
  },
});
const port = Number(values.port);
const { simulator, messages } = await startServices(path.resolve(values.data), port);
/**
 * By default the broker gets 4181, one above the services. With port 0 it gets 0 too, and the
 * system picks a free one.
 */
const broker = await messages.broker.listen(port && port + 1);
// A fault that cannot be read throws here, before the settings are written.
for (const text of values.fault) simulator.faults.add(readFault(text));
const file = path.join(path.resolve(values.data), 'services.json');
writeFileSync(file, JSON.stringify(simulator.settings, null, 2));
console.log(`The services answer on ${simulator.address} and keep their data in ${values.data}.
Start Loomwork with LOOMWORK_SERVICES=${file}
Offer a package by a folder: ${path.join(values.data, 'packages', 'CONTENT-ID')}, with its files and a package.json {version, description, advice, extra}.
Publish a message, to everybody or with "to":{"uid":…}, {"sn":…} or {"device":…}:
  curl ${simulator.address}/messages -H 'content-type: application/json' -d '{"title":"Hello","content":"It works."}'
Live messages also come from ${broker}.
Let them fail with --fault FAMILY:FAULT[:N], or while they run:
  curl ${simulator.address}/faults -H 'content-type: application/json' -d '{"family":"cloud","name":"lost","every":5}'
  curl -X DELETE ${simulator.address}/faults`);
