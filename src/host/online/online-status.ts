/** The process that tells whether the computer is online. */
import { ChildProcess } from '../devices/processes/child-process';
import { paths } from '../paths';
import { OnlineStatusClient } from './online-status-client';
import { readServiceSettings } from './service-settings';

let client: OnlineStatusClient | undefined;

/**
 * The area `us` is preferred, otherwise the first one listed is taken. Without an address or
 * either key the setup fails before a client exists. Each report goes out as a message of type
 * `online`.
 */
const child = new ChildProcess({
  async setupCheckOnline() {
    const { appKey, secureKey, areas } = readServiceSettings(paths.data).messages?.prod ?? {};
    const { api } = areas?.us ?? Object.values(areas ?? {})[0] ?? {};
    if (!api || !appKey || !secureKey) throw new Error('No message service is set up.');
    client ??= new OnlineStatusClient({ api, appKey, secureKey }, data => child.send({ type: 'online', data }));
    await client.start();
  },
});
