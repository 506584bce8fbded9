/*
 * Lets programs reach a machine over the network in three ways: HTTP requests on port 8080,
 * WebSockets on 8081, and UDP greetings by which they find it. Requests and socket messages are
 * handed to the shared machine object, and lines that the machine utters by itself go to every
 * open socket. JSON answers and socket texts pass through sendWith, where the machine's faults can
 * act on them. The constructor already subscribes to the machine, listen() opens the ports, and
 * close() undoes both.
 */
import { createSocket, type Socket } from 'node:dgram';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { PATHS } from '../../src/protocol/machine-commands';
import { sendWith } from './faults';
import type { SimulatedMachine } from './machine';

const GREETING = { group: '224.0.1.77', port: 20_000 };
const END = '\r\n\r\n';

/** The file in a body: all of it, or the one part of a form. */
async function* fileIn(request: IncomingMessage): AsyncGenerator<Buffer> {
  // Without a boundary the whole body is the file and passes through unchanged.
  const boundary = /boundary=(.+)$/.exec(request.headers['content-type'] ?? '')?.[1];
  if (!boundary) return yield* request as AsyncIterable<Buffer>;
  // After the file come a line end, the boundary in dashes and another line end.
  const tail = boundary.length + 8;
  // Holds back the last bytes received, since only the end of the stream shows whether they belong
  // to the file. With a boundary of 10 characters the tail is 18 bytes: a first chunk with 100
  // bytes after the part's header yields 82 and keeps 18. What is still held when the body ends is
  // that closing line, and it is dropped.
  let held = Buffer.alloc(0);
  let isInside = false;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    held = Buffer.concat([held, chunk]);
    if (!isInside) {
      // The blank line that ends the part's header may arrive split over two chunks, so the search
      // runs over all that has been gathered.
      const start = held.indexOf(END);
      if (start === -1) continue;
      held = held.subarray(start + END.length);
      isInside = true;
    }
    if (held.length <= tail) continue;
    yield held.subarray(0, -tail);
    held = held.subarray(-tail);
  }
}

/** The machine in the network: its web server, its socket, and its answer to greetings. */
export class NetworkSide {
  private readonly http = createServer((request, response) => void this.serve(request, response));
  private readonly sockets = new Set<WebSocket>();
  private socketServer: WebSocketServer | undefined;
  private ear: Socket | undefined;
  private readonly stopHearing: () => void;

  constructor(
    private readonly machine: SimulatedMachine,
    /** Each machine needs one of its own; all of 127.0.0.0/8 lead to this computer. */
    readonly address = '127.0.0.2',
  ) {
    machine.wifiAddress = address;
    // Until listen() has run the set is empty, and lines go nowhere.
    this.stopHearing = machine.hear(line => this.sockets.forEach(socket => this.send(socket, line)));
  }

  async listen(): Promise<this> {
    await new Promise<void>((resolve, reject) => {
      // A port that is taken rejects listen() through the error event. The ports are fixed, so two
      // machines can't share an address.
      this.http.once('error', reject).listen(8080, this.address, resolve);
    });
    this.socketServer = new WebSocketServer({ host: this.address, port: 8081 });
    this.socketServer.on('connection', socket => this.connect(socket));
    await new Promise(resolve => this.socketServer!.once('listening', resolve));
    // Greetings are only a help for finding the machine; when the group can't be joined, both
    // servers still work.
    await this.hearGreetings().catch(error => console.warn('It hears no greetings:', error.message));
    return this;
  }

  /** Cuts all sockets, as when the machine loses its network for a moment. */
  cutOff(): void {
    // terminate() drops the connection without a closing handshake. The server keeps listening, so
    // programs can connect again at once, and each socket leaves the set through its own close
    // event.
    for (const socket of this.sockets) socket.terminate();
  }

  /**
   * Connections are ended before the servers are closed, because a server's close waits for those
   * still open. The socket server may be missing if listen() didn't get that far.
   */
  async close(): Promise<void> {
    this.stopHearing();
    this.cutOff();
    this.ear?.close();
    this.http.closeAllConnections();
    await Promise.all([
      new Promise(resolve => this.http.close(resolve)),
      new Promise(resolve => (this.socketServer ? this.socketServer.close(resolve) : resolve(undefined))),
    ]);
  }

  private send(socket: WebSocket, text: string): void {
    // The faults work on bytes, as they do for the serial port; turned back into a string, the
    // rest leaves as a text message.
    sendWith(this.machine.faults, Buffer.from(text), bytes => socket.send(bytes.toString()));
  }

  private connect(socket: WebSocket): void {
    const { machine } = this;
    machine.openings++;
    this.sockets.add(socket);
    // An error event without a listener would end the whole program.
    socket.on('close', () => this.sockets.delete(socket)).on('error', () => {});
    socket.on('message', data => {
      const text = data.toString().trim();
      // What stands before the word is a header that nobody reads.
      if (text === 'ping') return this.send(socket, '0000000000pong');
      const answer = machine.answer(text);
      // Texts without an immediate answer get no reply here; only the serial side queues such
      // lines as work to stream.
      if (answer !== undefined) this.send(socket, answer);
    });
  }

  private async serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { machine } = this;
    // The request carries only a path, so the base is there merely to make it parse; its host is
    // never used.
    const { pathname, searchParams: query } = new URL(request.url ?? '/', 'http://machine');
    const answer = (body: unknown, status = 200) => {
      const bytes = Buffer.from(JSON.stringify(body));
      sendWith(machine.faults, bytes, part =>
        response.writeHead(status, { 'content-type': 'application/json' }).end(part),
      );
    };
    try {
      if (pathname === PATHS.system) return answer(this.system(query.get('action')));
      if (pathname === PATHS.facts) return answer({ code: 0, data: machine.facts });
      if (pathname === PATHS.photo && machine.model === 'Marlo') {
        const photo = await machine.photograph();
        // The photo is written directly, past sendWith, so the faults applied there don't touch
        // it.
        return void response.writeHead(200, { 'content-type': 'image/jpeg' }).end(photo);
      }
      if (pathname === PATHS.upload && request.method === 'POST') {
        // The file is handed on as a stream while it arrives, without being gathered here first.
        return answer({ code: 0, data: await machine.store(query.get('name') || 'tmp.gcode', fileIn(request)) });
      }
      if (pathname === PATHS.firmware && request.method === 'POST') {
        const image: Buffer[] = [];
        for await (const part of fileIn(request)) image.push(part);
        // The image is checked as a whole, so its parts are joined first. A refusal still has HTTP
        // status 200 and shows only in the code of the body.
        const isFirmware = machine.install(Buffer.concat(image));
        answer(isFirmware ? { code: 0 } : { code: 1, message: 'This is no firmware.' });
        // It starts anew.
        setTimeout(() => this.cutOff(), 100);
        return;
      }
      answer({ code: 404 }, 404);
    } catch (error) {
      // Once the header has gone out, the status can't be changed any more.
      if (!response.headersSent) answer({ code: 500, message: String(error) }, 500);
    }
  }

  private system(action: string | null): unknown {
    const { name, version } = this.machine.facts;
    if (action === 'version') return { version };
    if (action === 'version_v2') return { package_version: version };
    return action === 'get_dev_name' ? { name } : {};
  }

  private async hearGreetings(): Promise<void> {
    // With reuseAddr several machines on one computer can bind the same port.
    const ear = createSocket({ type: 'udp4', reuseAddr: true });
    this.ear = ear;
    // Bound to the group, so that each of several machines hears it.
    await new Promise<void>((resolve, reject) => {
      ear.once('error', reject).bind(GREETING.port, GREETING.group, resolve);
    });
    ear.addMembership(GREETING.group, this.address);
    ear.on('message', message => this.answerGreeting(message.toString()));
  }

  private answerGreeting(text: string): void {
    // This answer doesn't pass through sendWith, so silence has to be checked here.
    if (!text.startsWith('{') || this.machine.faults.silent) return;
    const { ip, port, requestId } = JSON.parse(text) as { ip: string; port: number; requestId: number };
    // Other programs of this computer look for machines of their own.
    const networkOf = (address: string) => address.slice(0, address.lastIndexOf('.'));
    if (networkOf(ip) !== networkOf(this.address)) return;
    const { name, version } = this.machine.facts;
    const answer = JSON.stringify({ ip: this.address, name, version, requestId });
    // The ear is bound to the group's address, so a socket of its own sends the answer from the
    // machine's address, on any free port, and closes after sending.
    const mouth = createSocket('udp4').bind(0, this.address);
    mouth.send(answer, port, ip, () => mouth.close());
  }
}
