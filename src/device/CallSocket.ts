import { Code, ConnectError } from '@connectrpc/connect';
import { openWebSocket } from './openWebSocket';

interface WaitingCall {
  resolve(answer: Response): void;
  reject(reason: unknown): void;
}

const NUMBER = 4;
/** In ms: what lies between forgets a line on which nobody speaks, and tells neither end. */
const LONGEST_SILENCE = 120_000;
/** In ms: a host that is there has answered by then what was given up. */
const LONGEST_REPLY = 2000;

/**
 * The WebSocket on which all calls to the host are multiplexed, whose end is proxyCalls: [number of the call, path and
 * headers as a line of JSON, message] leaves, [number, answer] returns, and the number alone gives a call up.
 * The first call opens the line, and so does the next one after it broke.
 */
export class CallSocket {
  private socket: WebSocket | undefined;
  private calls = 0;
  private heardAt = 0;
  /** There until it is known whether the line has died with its network. */
  private doubt: Promise<void> | undefined;
  private endDoubt = () => {};
  private readonly waiting = new Map<number, WaitingCall>();

  constructor(private readonly address: string) {
    // Without a network a line stays open and silent, sometimes for minutes.
    globalThis.addEventListener?.('offline', () => this.break());
  }

  async call(
    path: string,
    headers: Headers,
    message: Uint8Array,
    signal?: AbortSignal | null,
  ): Promise<Response> {
    const wasSilent = Math.abs(Date.now() - this.heardAt) > LONGEST_SILENCE;
    if (wasSilent && (this.doubt || this.waiting.size === 0)) this.break();
    await this.doubt;
    signal?.throwIfAborted();
    const calledAt = Date.now();
    const number = ++this.calls;
    const head = new TextEncoder().encode(
      `${JSON.stringify({ path, headers: Object.fromEntries(headers) })}\n`,
    );
    return new Promise((resolve, reject) => {
      this.waiting.set(number, { resolve, reject });
      this.send(number, head, message);
      signal?.addEventListener('abort', () => {
        if (!this.waiting.delete(number)) return;
        reject(signal.reason);
        this.send(number);
        if (this.heardAt <= calledAt) this.doubt ??= this.waitForHost();
      });
    });
  }

  private send(number: number, ...parts: Uint8Array[]): void {
    const length = parts.reduce((sum, part) => sum + part.length, NUMBER);
    const data = new Uint8Array(length);
    new DataView(data.buffer).setUint32(0, number);
    let end = NUMBER;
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
    const socket = openWebSocket(this.address);
    socket.onopen = () => this.hear();
    socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => this.answer(data);
    socket.onclose = () => this.break();
    this.socket = socket;
    return socket;
  }

  private hear(): void {
    this.heardAt = Date.now();
    this.endDoubt();
  }

  /**
   * Nothing tells that a line has died but a silent host: one that is only slow answers what is given up, too. A line
   * that was to open without a signal is tried more and more seldom, and would stay away long after that is back.
   */
  private async waitForHost(): Promise<void> {
    const silence = setTimeout(() => this.break(), LONGEST_REPLY);
    await new Promise<void>((resolve) => {
      this.endDoubt = resolve;
    });
    clearTimeout(silence);
    this.doubt = undefined;
  }

  private answer(data: ArrayBuffer): void {
    this.hear();
    const number = new DataView(data).getUint32(0);
    const headers = { 'content-type': 'application/grpc-web+proto' };
    this.waiting.get(number)?.resolve(new Response(new Uint8Array(data, NUMBER), { headers }));
    this.waiting.delete(number);
  }

  /** A host that doesn't answer is a passing transport failure, which callers know by these words. */
  private break(): void {
    if (this.socket) this.socket.onclose = null;
    this.socket?.close();
    this.socket = undefined;
    this.endDoubt();
    const calls = [...this.waiting.values()];
    this.waiting.clear();
    for (const { reject } of calls)
      reject(new ConnectError('Error connecting to the host', Code.Unavailable));
  }
}
