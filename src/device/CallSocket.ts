import { Code, ConnectError } from '@connectrpc/connect';
import { openWebSocket } from './openWebSocket';

interface PendingCall {
  sentAt: number;
  resolve(response: Response): void;
  reject(reason: unknown): void;
}

const NUMBER_BYTES = 4;
/** Routers silently drop connections that stay idle for longer than this. */
const IDLE_TIMEOUT_MS = 120_000;
/** If the host doesn't confirm a cancelled call within this time, the connection is dead. */
const CANCEL_TIMEOUT_MS = 2000;

/**
 * Multiplexes all API calls over one WebSocket to `proxyCalls` in the host. Every message starts with the
 * number of its call. A request continues with a line of JSON, which contains the path and headers, and the
 * request's body. A response continues with its body. A message with only the number cancels the call.
 *
 * The socket opens with the first call, and again with the next call after a connection failure.
 */
export class CallSocket {
  private socket: WebSocket | undefined;
  private calls = 0;
  private lastReceivedAt = 0;
  /** Pending while it is unclear whether the connection is dead. New calls wait for this promise. */
  private connectionCheck: Promise<void> | undefined;
  private endCheck = () => {};
  private readonly pending = new Map<number, PendingCall>();

  constructor(private readonly url: string) {
    // When the network is lost, a WebSocket can stay open for minutes.
    globalThis.addEventListener?.('offline', () => this.disconnect());
  }

  async call(
    path: string,
    headers: Headers,
    message: Uint8Array,
    signal?: AbortSignal | null,
  ): Promise<Response> {
    this.disconnectIfIdle();
    await this.connectionCheck;
    signal?.throwIfAborted();
    const number = ++this.calls;
    return new Promise((resolve, reject) => {
      this.pending.set(number, { sentAt: Date.now(), resolve, reject });
      const head = JSON.stringify({ path, headers: Object.fromEntries(headers) });
      this.send(number, new TextEncoder().encode(`${head}\n`), message);
      signal?.addEventListener('abort', () => this.cancel(number, signal.reason));
    });
  }

  private cancel(number: number, reason: unknown): void {
    const call = this.pending.get(number);
    if (!call) return;
    this.pending.delete(number);
    call.reject(reason);
    this.send(number);
    const isSilent = this.lastReceivedAt <= call.sentAt;
    if (isSilent) this.connectionCheck ??= this.checkConnection();
  }

  private disconnectIfIdle(): void {
    const isIdle = Math.abs(Date.now() - this.lastReceivedAt) > IDLE_TIMEOUT_MS;
    // Don't interrupt pending calls. They may only be slow, as long as none has timed out.
    const mayBeSlow = this.pending.size > 0 && !this.connectionCheck;
    if (isIdle && !mayBeSlow) this.disconnect();
  }

  private send(number: number, ...parts: Uint8Array[]): void {
    const length = parts.reduce((sum, part) => sum + part.length, NUMBER_BYTES);
    const data = new Uint8Array(length);
    new DataView(data.buffer).setUint32(0, number);
    let end = NUMBER_BYTES;
    for (const part of parts) {
      data.set(part, end);
      end += part.length;
    }
    const socket = this.open();
    if (socket.readyState === WebSocket.OPEN) socket.send(data);
    else socket.addEventListener('open', () => socket.send(data));
  }

  private open(): WebSocket {
    if (this.socket) return this.socket;
    const socket = openWebSocket(this.url);
    socket.onopen = () => this.onReceived();
    socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => this.onResponse(data);
    socket.onclose = () => this.disconnect();
    this.socket = socket;
    return socket;
  }

  private onReceived(): void {
    this.lastReceivedAt = Date.now();
    this.endCheck();
  }

  /**
   * Closes the connection unless the host responds soon. The host confirms cancelled calls, so silence means
   * that the connection is dead. A socket that is still connecting is closed, too: without a signal, phones
   * retry at ever longer intervals, and a new socket connects sooner.
   */
  private async checkConnection(): Promise<void> {
    const timer = setTimeout(() => this.disconnect(), CANCEL_TIMEOUT_MS);
    await new Promise<void>((resolve) => {
      this.endCheck = resolve;
    });
    clearTimeout(timer);
    this.connectionCheck = undefined;
  }

  private onResponse(data: ArrayBuffer): void {
    this.onReceived();
    const number = new DataView(data).getUint32(0);
    const headers = { 'content-type': 'application/grpc-web+proto' };
    this.pending.get(number)?.resolve(new Response(new Uint8Array(data, NUMBER_BYTES), { headers }));
    this.pending.delete(number);
  }

  /** Closes the socket. Pending calls fail with a message that callers recognize as a connection failure. */
  private disconnect(): void {
    if (this.socket) {
      this.socket.onclose = null;
      this.socket.close();
      this.socket = undefined;
    }
    this.endCheck();
    const calls = [...this.pending.values()];
    this.pending.clear();
    for (const { reject } of calls)
      reject(new ConnectError('Error connecting to the host', Code.Unavailable));
  }
}
