/** The process that holds the socket to one machine. */
import { ChildProcess } from './child-process';
import { machineSocket } from './machine-socket';

const { handlers, leave } = machineSocket(message => child.send(message));
const end = () => {
  leave();
  process.exit();
};
const child = new ChildProcess(handlers, end);
process.once('SIGTERM', end);
