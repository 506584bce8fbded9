/*
 * Starts the simulator on a port and puts all families of services on that one instance. Listening
 * is awaited first, then come the folder and the accounts, because families that keep records or
 * must know the user get these handed in and so share them. The caller receives the objects
 * themselves, through which it can reach the message broker or change materials while requests are
 * being answered.
 */
import path from 'node:path';
import { Accounts } from './account';
import { AiTasks } from './ai-tasks';
import { CloudProjects } from './cloud-projects';
import { Community } from './community';
import { DataFolder } from './data-folder';
import { offerMaps } from './map-site';
import { Messages } from './messages';
import { Materials } from './materials';
import { ParameterSchemes } from './parameter-schemes';
import { ServiceSimulator } from './server';
import { ObjectStorage } from './storage';
import { offerTemplates } from './templates';

/** All families of services, with what they know in a folder. */
export async function startServices(folder: string, port = 0) {
  const simulator = await new ServiceSimulator().listen(port);
  const data = new DataFolder(folder);
  simulator.packages.folder = path.join(folder, 'packages');
  const accounts = new Accounts(simulator, data);
  offerMaps(simulator);
  offerTemplates(simulator);
  return {
    simulator,
    accounts,
    storage: new ObjectStorage(simulator, data, accounts),
    cloud: new CloudProjects(simulator, data, accounts),
    ai: new AiTasks(simulator, data, accounts),
    community: new Community(simulator, accounts),
    messages: new Messages(simulator, data, accounts),
    schemes: new ParameterSchemes(simulator),
    materials: new Materials(simulator, data, accounts),
  };
}
