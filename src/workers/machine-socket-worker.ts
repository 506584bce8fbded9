/*
 * Keeps one machine socket in a worker: requests arrive through the served handlers, while socket
 * events are posted to the page unasked.
 */
import { MachineSocket, type MachineSocketCommand } from './machine-socket';
import { serveWorker } from './worker-shell';

const machine = new MachineSocket(message => self.postMessage(message));

serveWorker({
  createSocket: (request: { url: string }) => machine.createSocket(request),
  execCmd: (command: MachineSocketCommand) => machine.execCmd(command),
  closeSocket: () => machine.closeSocket(),
});
