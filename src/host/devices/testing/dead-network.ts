/**
 * A program for a network of its own: it says "pause" to a machine, then "start" while the network is dead, and prints what
 * the machine has heard in the end.
 */
import { execSync } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';
import { WebSocketServer } from 'ws';
import { SocketService } from '../processes/socket-service';

const setNetwork = (state: 'up' | 'down') => execSync(`ip link set lo ${state}`);

setNetwork('up');
const heard: string[] = [];
const machine = new WebSocketServer({ host: '127.0.0.1', port: 8081 });
machine.on('connection', socket => {
  socket.on('error', () => {});
  socket.on('message', data => {
    const text = String(data as Buffer);
    if (text === 'ping') socket.send('0000000000pong');
    else heard.push(text);
  });
});

const service = new SocketService();
const socket = await service.open('ws://127.0.0.1:8081');
const isClosed = new Promise(done => socket.on('close', done));
service.setupPingPong({ interval: 100, timeout: 300 });
service.send('pause');
await pause(300);
setNetwork('down');
service.send('start');
await isClosed;
setNetwork('up');
// The system tries again after growing pauses.
await pause(4000);
console.log(JSON.stringify(heard));
process.exit();
