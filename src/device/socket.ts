import { openWebSocket } from './openWebSocket';

interface TcpSocket {
  /** Must be called once, as soon as the socket is open. Data that arrives earlier is lost. */
  listen(listeners: SocketListeners): void;
  /** Resolves when the app's host has forwarded the bytes to the IM server. */
  write(bytes: Uint8Array): Promise<void>;
  close(): void;
}

export interface SocketListeners {
  data(chunk: Uint8Array): void;
  error(error: unknown): void;
  end(): void;
}

const NORMAL_CLOSURE = 1000;

/**
 * Opens a TCP connection to the IM server through the app's host. Aborting the signal closes the connection,
 * even while it is still opening. Abort attempts that take too long: browsers open only one WebSocket at a
 * time, so a pending attempt blocks all others.
 */
export async function openSocket(host: string, port: number, signal?: AbortSignal): Promise<TcpSocket> {
  const address = host.includes(':') ? `[${host}]:${port}` : `${host}:${port}`;
  const tunnel = openWebSocket(`/tcp?to=${encodeURIComponent(address)}`);
  signal?.addEventListener('abort', () => tunnel.close());
  const socket = new TunnelledSocket(tunnel);
  await socket.opened;
  return socket;
}

/**
 * Tunnels a TCP connection through a WebSocket to the app's host. On the host, `tunnelConnection` handles the
 * other end.
 *
 * Binary messages contain the data. Text messages from the host contain the number of bytes that the host has
 * forwarded so far. The first text message is "0", and means that the TCP connection is open.
 */
class TunnelledSocket implements TcpSocket {
  readonly opened: Promise<void>;
  private listeners: SocketListeners | undefined;
  private writtenBytes = 0;
  /**
   * Pending writes. Each one resolves once the app's host has forwarded `totalBytes` bytes since the
   * connection was opened.
   */
  private readonly pending: { totalBytes: number; resolve(): void; reject(error: Error): void }[] = [];

  constructor(private readonly tunnel: WebSocket) {
    this.opened = this.waitUntilForwarded(0);
    tunnel.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      if (typeof data === 'string') this.onForwarded(Number(data));
      else this.listeners?.data(new Uint8Array(data));
    };
    tunnel.onclose = ({ code, reason }) => {
      const error = new Error(reason || 'Connection closed');
      for (const write of this.pending.splice(0)) write.reject(error);
      if (code === NORMAL_CLOSURE) this.listeners?.end();
      else this.listeners?.error(error);
    };
  }

  listen(listeners: SocketListeners): void {
    this.listeners = listeners;
  }

  write(bytes: Uint8Array): Promise<void> {
    if (this.tunnel.readyState !== WebSocket.OPEN) return Promise.reject(new Error('Connection closed'));
    this.tunnel.send(bytes as Uint8Array<ArrayBuffer>);
    this.writtenBytes += bytes.length;
    return this.waitUntilForwarded(this.writtenBytes);
  }

  close(): void {
    this.listeners = undefined;
    this.tunnel.close();
  }

  private waitUntilForwarded(totalBytes: number): Promise<void> {
    return new Promise((resolve, reject) => this.pending.push({ totalBytes, resolve, reject }));
  }

  private onForwarded(forwardedBytes: number): void {
    while (this.pending[0] && this.pending[0].totalBytes <= forwardedBytes) this.pending.shift()?.resolve();
  }
}
