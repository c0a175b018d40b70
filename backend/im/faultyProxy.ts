import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';

/** What a connection will suffer: after so many bytes, in both directions together, it breaks or falls silent. */
export interface Fate {
  bytes: number;
  /** The bytes stop, but neither side is told. */
  isSilent: boolean;
}

/** Stands between clients and the server and cuts connections anywhere, also in the middle of a packet. */
export class FaultyProxy {
  private readonly server: Server;
  private readonly sockets = new Set<Socket>();

  constructor(
    private readonly target: string,
    private readonly nextFate: () => Fate,
  ) {
    this.server = createServer({ noDelay: true }, (socket) => this.carry(socket));
  }

  listen(): Promise<string> {
    return new Promise((resolve) => {
      this.server.listen(0, '127.0.0.1', () =>
        resolve(`127.0.0.1:${(this.server.address() as AddressInfo).port}`),
      );
    });
  }

  /** Breaks all connections, the silent ones too. */
  breakAll(): void {
    for (const socket of this.sockets) socket.destroy();
  }

  close(): Promise<void> {
    this.breakAll();
    return new Promise((resolve) => this.server.close(() => resolve()));
  }

  private carry(client: Socket): void {
    const [host, port] = this.target.split(':');
    const server = connect({ host, port: Number(port), noDelay: true });
    const fate = this.nextFate();
    const pass = (from: Socket, to: Socket) => {
      this.sockets.add(from);
      from.on('data', (chunk) => {
        if (fate.bytes > 0) to.write(chunk.subarray(0, fate.bytes));
        fate.bytes -= chunk.length;
        if (fate.bytes <= 0 && !fate.isSilent) from.destroy();
      });
      from.on('error', () => {});
      from.on('close', () => {
        this.sockets.delete(from);
        // What was let through before the cut still arrives.
        to.end();
      });
    };
    pass(client, server);
    pass(server, client);
  }
}
