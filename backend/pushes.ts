import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Devices } from './devices';

/** The first message of a device, by which it authenticates. */
export interface Greeting {
  /** A JSON Web Token signed by the device. */
  Token: string;
  Device: { No: string; UniqueNo: string };
}

export interface PushedRecord {
  /** The type, such as "ORDER". */
  RecType: string;
  RecData?: unknown;
}

const ADDRESS = /^\/DataServices\/\w+\/ws\/controlChannel$/;
const TIMEOUT = 5000;
/** The code of the WebSocket protocol for a rejected connection. */
const POLICY_VIOLATION = 1008;

/** Pushes records to all connected devices. */
export class Pushes {
  private readonly sockets = new WebSocketServer({ noServer: true });
  private readonly greetings = new Map<WebSocket, Greeting>();

  constructor(
    private readonly known: Devices,
    private readonly log: (line: string) => void,
  ) {}

  /** The first messages of the connected devices, which show who they are. */
  get devices(): Greeting[] {
    return [...this.greetings.values()];
  }

  /** Sends a record to every connected device. */
  push(record: PushedRecord): void {
    for (const socket of this.greetings.keys()) socket.send(JSON.stringify(record));
  }

  /** Accepts the WebSocket connection of a device. */
  accept(request: IncomingMessage, connection: Duplex, head: Buffer): void {
    if (!ADDRESS.test(request.url ?? '')) connection.destroy();
    else this.sockets.handleUpgrade(request, connection, head, (socket) => this.greet(socket));
  }

  /** Closes all connections, as if the network had failed. Devices can connect again. */
  disconnect(): void {
    for (const socket of this.sockets.clients) socket.terminate();
  }

  private greet(socket: WebSocket): void {
    const refuse = (reason: string) => {
      this.log(`A device gets no pushes yet: ${reason}`);
      socket.close(POLICY_VIOLATION);
    };
    const waiting = setTimeout(refuse, TIMEOUT, 'It says nothing');
    socket.on('close', () => {
      clearTimeout(waiting);
      this.greetings.delete(socket);
    });
    socket.once('message', (text) => {
      clearTimeout(waiting);
      try {
        const greeting: Greeting = JSON.parse(String(text));
        const { iss } = this.known.check(greeting.Token);
        if (iss !== greeting.Device.No) throw new Error('The token is that of another device');
        this.greetings.set(socket, greeting);
        socket.send(JSON.stringify({ Accepted: true }));
      } catch (error) {
        refuse((error as Error).message);
      }
    });
  }
}
