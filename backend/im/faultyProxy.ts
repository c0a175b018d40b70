import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import type { Random } from '../seed/random';

/** When a connection fails, and how. */
interface ConnectionFault {
  bytesUntilFault: number;
  /** The connection stays open, but no longer transfers data. */
  isSilent: boolean;
}

/**
 * A proxy between clients and the server. Until `repair` is called, it interrupts connections anywhere, even
 * within a packet.
 */
export class FaultyProxy {
  private isFaulty = true;
  private readonly server: Server;
  private readonly sockets = new Set<Socket>();

  constructor(
    private readonly target: string,
    private readonly random: Random,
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

  /** Closes all connections, including silent ones. New connections have no faults. */
  repair(): void {
    this.isFaulty = false;
    for (const socket of this.sockets) socket.destroy();
  }

  close(): Promise<void> {
    this.repair();
    return new Promise((resolve) => this.server.close(() => resolve()));
  }

  /** Most connections break after a while, some during the handshake. Some go silent without closing. */
  private nextFault(): ConnectionFault {
    if (!this.isFaulty) return { bytesUntilFault: Number.POSITIVE_INFINITY, isSilent: false };
    const isEarly = this.random.chance(0.2);
    return {
      bytesUntilFault: 1 + this.random.below(isEarly ? 600 : 200_000),
      isSilent: this.random.chance(0.15),
    };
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
