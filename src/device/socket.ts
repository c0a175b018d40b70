import { openWebSocket } from './openWebSocket';

/** One open TCP connection. */
interface TcpSocket {
  /** Called once, in the turn in which the socket was handed over. After `close` no listener is called. */
  listen(listeners: SocketListeners): void;
  /** Resolves when the bytes have left for the network. */
  write(bytes: Uint8Array): Promise<void>;
  close(): void;
}

export interface SocketListeners {
  data(chunk: Uint8Array): void;
  error(error: unknown): void;
  end(): void;
}

const NORMAL_END = 1000;

/**
 * Opens a TCP connection through the host, which knows only the IM server's address. Callers set the time limits, and
 * tell when they give it up: browsers open one connection to the host after the other, and all would wait for this one.
 */
export async function openSocket(host: string, port: number, givenUp?: AbortSignal): Promise<TcpSocket> {
  const address = host.includes(':') ? `[${host}]:${port}` : `${host}:${port}`;
  const tunnel = openWebSocket(`/tcp?to=${encodeURIComponent(address)}`);
  givenUp?.addEventListener('abort', () => tunnel.close());
  const socket = new TunnelledSocket(tunnel);
  await socket.opened;
  return socket;
}

/**
 * The host's end is tunnelConnection: binary messages are the connection's bytes, text messages the sum of our
 * bytes that have left for the network, "0" as soon as the connection is open.
 */
class TunnelledSocket implements TcpSocket {
  readonly opened: Promise<void>;
  private listeners: SocketListeners | undefined;
  private written = 0;
  private waiting: { until: number; resolve(): void; reject(error: Error): void }[] = [];

  constructor(private readonly tunnel: WebSocket) {
    this.opened = this.sent(0);
    tunnel.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      if (typeof data === 'string') this.confirm(Number(data));
      else this.listeners?.data(new Uint8Array(data));
    };
    tunnel.onclose = ({ code, reason }) => {
      const error = new Error(reason || 'Connection closed');
      for (const write of this.waiting.splice(0)) write.reject(error);
      if (code === NORMAL_END) this.listeners?.end();
      else this.listeners?.error(error);
    };
  }

  listen(listeners: SocketListeners): void {
    this.listeners = listeners;
  }

  write(bytes: Uint8Array): Promise<void> {
    if (this.tunnel.readyState !== WebSocket.OPEN) return Promise.reject(new Error('Connection closed'));
    this.tunnel.send(bytes as Uint8Array<ArrayBuffer>);
    this.written += bytes.length;
    return this.sent(this.written);
  }

  close(): void {
    this.listeners = undefined;
    this.tunnel.close();
  }

  private sent(until: number): Promise<void> {
    return new Promise((resolve, reject) => this.waiting.push({ until, resolve, reject }));
  }

  private confirm(sum: number): void {
    while (this.waiting[0] && this.waiting[0].until <= sum) this.waiting.shift()?.resolve();
  }
}
