/*
 * Runs a MachineSocket against a simulated machine over a real local connection, through opening,
 * commands, a cut connection and a failed opening. The steps share one socket, so their order
 * matters.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import WebSocket from 'ws';
import { COMMAND } from '@/protocol/machine-commands';
import { NetworkSide, SimulatedMachine } from '../../simulator/machine';
import { MachineSocket, type MachineSocketMessage } from './machine-socket';

/**
 * A loopback address made from the process id, so that test processes running side by side seldom
 * meet: id 1234 gives 234 and 4 as its middle parts.
 */
const address = `127.${process.pid % 250}.${(process.pid >> 8) % 250}.4`;
const machine = new SimulatedMachine({ name: 'Küche' });
const side = new NetworkSide(machine, address);
const told: MachineSocketMessage[] = [];
const socket = new MachineSocket(message => told.push(message));

beforeAll(async () => {
  // MachineSocket looks up the global WebSocket when it is used, so the stub must stand before
  // createSocket runs.
  vi.stubGlobal('WebSocket', WebSocket);
  await side.listen();
});
afterAll(async () => {
  vi.unstubAllGlobals();
  await side.close();
  machine.dispose();
});

it('carries commands and answers, and tells when the machine has gone', async () => {
  await socket.createSocket({ url: `ws://${address}:8081` });
  expect(await socket.execCmd({ cmd: COMMAND.name, type: 'get' })).toBe('Küche');
  // No line beginning with "M0" comes within 20 ms, so the timeout answers with an empty text.
  expect(await socket.execCmd({ cmd: 'M0', type: 'get', timeout: 20 })).toBe('');
  expect(await socket.execCmd({ cmd: COMMAND.stop })).toEqual({ cmd: COMMAND.stop });
  side.cutOff();
  // Code 1006 means the connection ended without a closing handshake. The event comes later, hence
  // the waiting.
  await vi.waitFor(() => expect(told.at(-1)).toEqual({ type: 'close', data: { reason: '', code: 1006 } }));
  expect(await socket.execCmd({ cmd: COMMAND.name, type: 'get' })).toBe('');
  // The added digit turns the last part into 49, where nobody listens, so the close comes before
  // any open and rejects.
  await expect(socket.createSocket({ url: `ws://${address}9:8081` })).rejects.toThrow();
});
