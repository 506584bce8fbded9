import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { CutoutTasks } from './cutout-tasks';
import { ParameterSchemes } from './parameter-schemes';
import { ServiceSimulator } from './server';

const simulator = await new ServiceSimulator().listen(Number(process.argv[2] ?? 0));
new CutoutTasks(simulator);
new ParameterSchemes(simulator);
const file = path.join(mkdtempSync(path.join(tmpdir(), 'loomwork-services-')), 'services.json');
writeFileSync(file, JSON.stringify(simulator.settings, null, 2));
console.log(`The services answer on ${simulator.address}\nStart Loomwork with LOOMWORK_SERVICES=${file}`);
