import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';

/** When a connection fails, and how. */
export interface ConnectionFault {
  bytesUntilFault: number;
  /** The connection stays open, but no longer transfers data. */
  isSilent: boolean;
}

/** A proxy between clients and the server. It interrupts connections anywhere, even within a packet. */
export class FaultyProxy {
  private readonly server: Server;
  private readonly sockets = new Set<Socket>();

  constructor(
    private readonly target: string,
    private readonly nextFault: () => ConnectionFault,
  ) {
    this.server = createServer({ noDelay: true }, (socket) => this.forward(socket));
  }

  listen(): Promise<string> {
    return new Promise((resolve) => {
      this.server.listen(0, '127.0.0.1', () =>
        resolve(`127.0.0.1:${(this.server.address() as AddressInfo).port}`),
      );
    });
  }

  /** Closes all connections, including silent ones. */
  breakAll(): void {
    for (const socket of this.sockets) socket.destroy();
  }

  close(): Promise<void> {
    this.breakAll();
    return new Promise((resolve) => this.server.close(() => resolve()));
  }

  private forward(client: Socket): void {
    const [host, port] = this.target.split(':');
    const server = connect({ host, port: Number(port), noDelay: true });
    const fault = this.nextFault();
    const transfer = (from: Socket, to: Socket) => {
      this.sockets.add(from);
      from.on('data', (chunk) => {
        if (fault.bytesUntilFault > 0) to.write(chunk.subarray(0, fault.bytesUntilFault));
        fault.bytesUntilFault -= chunk.length;
        if (fault.bytesUntilFault <= 0 && !fault.isSilent) from.destroy();
      });
      from.on('error', () => {});
      from.on('close', () => {
        this.sockets.delete(from);
        // Ends the other connection gracefully, so that bytes that were already forwarded still arrive.
        to.end();
      });
    };
    transfer(client, server);
    transfer(server, client);
  }
}
