import { createServer as createHttpServer } from 'node:http';
import { createServer, type Server, type Socket } from 'node:net';
import { type GreetingAnswer, readAnswer } from './multicast-discoverer';

const TCP_PORT = 20_001;
const HTTP_PORT = 20_002;
const LONGEST_ANSWER = 1 << 16;
const MOST_CONNECTIONS = 100;
/** A machine says what it has to say at once. */
const PATIENCE = 500;

type Hear = (answer: GreetingAnswer | undefined) => void;

const senderOf = ({ remoteAddress = '' }: Socket) => remoteAddress.replace(/^::ffff:/i, '');

const listen = (server: Server, port: number, address: string): Promise<Server | undefined> =>
  new Promise(resolve => {
    server.maxConnections = MOST_CONNECTIONS;
    server.once('error', error => {
      // The port belongs to another program; the other ways remain.
      console.error('=> receiver', port, error.message);
      resolve(undefined);
    });
    server.listen({ port, host: address }, () => resolve(server));
  });

const hearConnection = (socket: Socket, hear: Hear): void => {
  let text = '';
  // A closed socket doesn't know it any more.
  const sender = senderOf(socket);
  socket.setEncoding('utf8');
  socket.setTimeout(PATIENCE, () => socket.end());
  socket.on('error', error => console.error('=> tcp error', error.message));
  socket.on('data', (part: string) => {
    text += part;
    if (text.length > LONGEST_ANSWER) socket.destroy();
  });
  socket.on('close', () => text && text.length <= LONGEST_ANSWER && hear(readAnswer(text, sender)));
};

/** Machines that can't answer by UDP call back. Gives the function that ends it. */
export const startReceivers = async (address: string, hear: Hear): Promise<() => void> => {
  const tcp = createServer(socket => hearConnection(socket, hear));
  const http = createHttpServer((request, response) => {
    const isCall = request.method === 'GET' && request.url?.split('?')[0] === '/from';
    response.writeHead(isCall ? 200 : 404, { 'content-type': 'text/html;charset=utf-8' }).end(isCall ? 'ok' : '');
    if (isCall) hear(readAnswer(senderOf(request.socket)));
  });
  http.requestTimeout = 3000;
  const servers = await Promise.all([listen(tcp, TCP_PORT, address), listen(http, HTTP_PORT, address)]);
  return () => {
    http.closeAllConnections();
    for (const server of servers) server?.close();
  };
};
