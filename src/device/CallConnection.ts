import { Code, ConnectError } from '@connectrpc/connect';
import { openWebSocket } from './openWebSocket';
import { Watchdog } from './Watchdog';

const CALL_ID_BYTES = 4;

interface PendingCall {
  resolve(response: Response): void;
  reject(reason: unknown): void;
}

/**
 * A WebSocket to the app's host, with its pending calls. On the host, `proxyCalls` handles the other end.
 *
 * Each WebSocket message starts with the id of a call. In a request, a line of JSON with the path and headers
 * follows, and then the body. In a response, only the body follows. A message that contains only the id
 * cancels the call. The host confirms this by responding with an error.
 */
export class CallConnection {
  /** A closed connection can't be reopened. The next call needs a new one. */
  isClosed = false;
  private readonly socket: WebSocket;
  private readonly watchdog = new Watchdog(() => this.close());
  private readonly pending = new Map<number, PendingCall>();
  private lastCallId = 0;

  constructor(url: string) {
    this.socket = openWebSocket(url);
    this.socket.onopen = () => this.watchdog.onReceived();
    this.socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => this.onResponse(data);
    this.socket.onclose = () => this.close();
  }

  /** Call this before each call. Waits while it is unclear whether the connection is dead. */
  async closeIfDead(): Promise<void> {
    // If calls are pending, the connection may be silent only because the server is slow.
    if (this.pending.size === 0 && this.watchdog.isSilent) this.close();
    await this.watchdog.untilDecided();
  }

  call(path: string, headers: Headers, message: Uint8Array, signal?: AbortSignal | null): Promise<Response> {
    const id = ++this.lastCallId;
    return new Promise((resolve, reject) => {
      this.pending.set(id, { resolve, reject });
      const head = JSON.stringify({ path, headers: Object.fromEntries(headers) });
      this.send(id, new TextEncoder().encode(`${head}\n`), message);
      signal?.addEventListener('abort', () => this.cancel(id, signal.reason));
    });
  }

  /** Pending calls fail with a message that callers recognize as a connection failure. */
  close(): void {
    this.isClosed = true;
    this.socket.close();
    this.watchdog.stop();
    for (const { reject } of this.pending.values()) {
      reject(new ConnectError('Error connecting to the host', Code.Unavailable));
    }
    this.pending.clear();
  }

  private cancel(id: number, reason: unknown): void {
    const call = this.pending.get(id);
    if (!call) return;
    this.pending.delete(id);
    call.reject(reason);
    this.send(id);
    // Most canceled calls have timed out, so the connection may be dead, or blocked by a large reply. This also
    // closes a socket that is still connecting: phones without a signal wait longer and longer between
    // attempts, so a new socket connects sooner.
    this.watchdog.expectResponse();
  }

  private send(id: number, ...parts: Uint8Array[]): void {
    const data = createMessage(id, parts);
    if (this.socket.readyState === WebSocket.OPEN) this.socket.send(data);
    else this.socket.addEventListener('open', () => this.socket.send(data));
  }

  private onResponse(data: ArrayBuffer): void {
    this.watchdog.onReceived();
    const id = new DataView(data).getUint32(0);
    const headers = { 'content-type': 'application/grpc-web+proto' };
    this.pending.get(id)?.resolve(new Response(new Uint8Array(data, CALL_ID_BYTES), { headers }));
    this.pending.delete(id);
  }
}

function createMessage(callId: number, parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const length = parts.reduce((sum, part) => sum + part.length, CALL_ID_BYTES);
  const message = new Uint8Array(length);
  new DataView(message.buffer).setUint32(0, callId);
  let end = CALL_ID_BYTES;
  for (const part of parts) {
    message.set(part, end);
    end += part.length;
  }
  return message;
}
