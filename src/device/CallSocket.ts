import { Code, ConnectError } from '@connectrpc/connect';
import { openWebSocket } from './openWebSocket';

/** Routers silently drop connections that stay idle for longer than this. */
const IDLE_TIMEOUT_MS = 120_000;
/** If the host doesn't confirm a canceled call within this time, the connection counts as dead. */
const CANCEL_TIMEOUT_MS = 2000;

/**
 * Sends all API calls over one WebSocket to the host, which is the server that the app was loaded from. The
 * socket opens with the first call, and again with the next call after a connection failure.
 */
export class CallSocket {
  private connection: CallConnection | undefined;

  constructor(private readonly url: string) {
    // Close the connection when the network is lost. Otherwise, the WebSocket could stay open for minutes.
    globalThis.addEventListener?.('offline', () => this.connection?.close());
  }

  async call(
    path: string,
    headers: Headers,
    message: Uint8Array,
    signal?: AbortSignal | null,
  ): Promise<Response> {
    await this.connection?.closeIfDead();
    signal?.throwIfAborted();
    if (!this.connection || this.connection.isClosed) this.connection = new CallConnection(this.url);
    return this.connection.call(path, headers, message, signal);
  }
}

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
class CallConnection {
  /** A closed connection can't be reopened. The next call needs a new one. */
  isClosed = false;
  private readonly socket: WebSocket;
  private readonly pending = new Map<number, PendingCall>();
  private lastCallId = 0;
  private lastReceivedAt = Date.now();
  /** Set while it is unclear whether the connection is dead. */
  private check: ConnectionCheck | undefined;

  constructor(url: string) {
    this.socket = openWebSocket(url);
    this.socket.onopen = () => this.onReceived();
    this.socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => this.onResponse(data);
    this.socket.onclose = () => this.close();
  }

  /** Call this before each call. Waits while it is unclear whether the connection is dead. */
  async closeIfDead(): Promise<void> {
    if (this.isIdle) this.close();
    await this.check?.finished;
  }

  private get isIdle(): boolean {
    // If calls are pending and none has timed out, the server may just be slow.
    const mayBeSlow = this.pending.size > 0 && !this.check;
    // The difference is negative if the phone's clock was set back. The idle time is then unknown.
    return !mayBeSlow && Math.abs(Date.now() - this.lastReceivedAt) > IDLE_TIMEOUT_MS;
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
    this.finishCheck();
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
    // Most canceled calls have timed out. The connection may be dead, or blocked by the call's large reply.
    this.check ??= new ConnectionCheck(() => this.close());
  }

  private send(id: number, ...parts: Uint8Array[]): void {
    const length = parts.reduce((sum, part) => sum + part.length, CALL_ID_BYTES);
    const data = new Uint8Array(length);
    new DataView(data.buffer).setUint32(0, id);
    let end = CALL_ID_BYTES;
    for (const part of parts) {
      data.set(part, end);
      end += part.length;
    }
    if (this.socket.readyState === WebSocket.OPEN) this.socket.send(data);
    else this.socket.addEventListener('open', () => this.socket.send(data));
  }

  private onResponse(data: ArrayBuffer): void {
    this.onReceived();
    const id = new DataView(data).getUint32(0);
    const headers = { 'content-type': 'application/grpc-web+proto' };
    this.pending.get(id)?.resolve(new Response(new Uint8Array(data, CALL_ID_BYTES), { headers }));
    this.pending.delete(id);
  }

  private onReceived(): void {
    this.lastReceivedAt = Date.now();
    this.finishCheck();
  }

  private finishCheck(): void {
    this.check?.finish();
    this.check = undefined;
  }
}

/**
 * Closes the connection if the host doesn't confirm a canceled call soon, because a silent connection is
 * probably dead.
 *
 * A socket that is still connecting is closed as well: phones without a signal wait longer and longer between
 * attempts, so a new socket connects sooner.
 */
class ConnectionCheck {
  readonly finished: Promise<void>;
  private resolve = () => {};
  private readonly timer: ReturnType<typeof setTimeout>;

  constructor(close: () => void) {
    this.finished = new Promise((resolve) => {
      this.resolve = resolve;
    });
    this.timer = setTimeout(close, CANCEL_TIMEOUT_MS);
  }

  finish(): void {
    clearTimeout(this.timer);
    this.resolve();
  }
}
