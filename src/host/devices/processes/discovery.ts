/** The process that greets the machines of the network and hears their answers. */
import { setTimeout as pause } from 'node:timers/promises';
import { startReceivers } from '../network/answer-receivers';
import { MulticastDiscoverer, onlyNew, readAnswer } from '../network/multicast-discoverer';
import { getLocalExternalIp } from '../network/interfaces';
import { ChildProcess } from './child-process';

const GREETINGS = 5;
const LISTENING = 3000;

let greeter: MulticastDiscoverer | undefined;
let stopReceivers = () => {};

const hear = onlyNew(data => child.send({ type: 'listReceiver', data }));

const discoveryDispose = () => {
  greeter?.close();
  greeter = undefined;
  stopReceivers();
  stopReceivers = () => {};
};

const child = new ChildProcess({
  discoveryIp: getLocalExternalIp,
  discoveryDispose,
  discoveryList: async ({ data = {} }: { data?: { execCount?: number; waitTime?: number } }) => {
    if (!greeter) {
      const [address] = await getLocalExternalIp();
      if (!address) throw new Error('udp server is not defined.');
      greeter = await MulticastDiscoverer.open(address, (text, sender) => hear(readAnswer(text, sender)));
      stopReceivers = await startReceivers(address, hear);
    }
    for (let count = data.execCount ?? GREETINGS; count > 0; count--) {
      greeter.sayHiPlainly();
      greeter.sayHi();
    }
    await pause(data.waitTime ?? LISTENING);
  },
});
