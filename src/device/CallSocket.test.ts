import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CallSocket } from './CallSocket';

const HOUR_MS = 3_600_000;
/** How long the app waits until the host confirms a canceled call. */
const CANCEL_TIMEOUT_MS = 2000;
const CALL_ID_BYTES = 4;

/** The app's connections to the fake host, oldest first. */
let connections: FakeWebSocket[];
/** Whether new connections reach the host. */
let isHostReachable: boolean;
/** If set, the host collects its replies here instead of sending them. It still confirms canceled calls. */
let delayedReplies: (() => void)[] | undefined;

/** A connection to the fake host, which replies to each call with the number of the connection. */
class FakeWebSocket extends EventTarget {
  static readonly OPEN = 1;
  readyState = 0;
  onopen = () => {};
  onmessage = (_: { data: ArrayBuffer }) => {};
  private isAlive = isHostReachable;
  private readonly number = connections.push(this);

  constructor() {
    super();
    if (this.isAlive) queueMicrotask(() => this.open());
  }

  send(data: Uint8Array): void {
    const callId = data.subarray(0, CALL_ID_BYTES);
    const reply = () => {
      if (this.isAlive) this.onmessage({ data: new Uint8Array([...callId, this.number]).buffer });
    };
    const isCancellation = data.length === CALL_ID_BYTES;
    if (delayedReplies && !isCancellation) delayedReplies.push(reply);
    else queueMicrotask(reply);
  }

  close(): void {}

  /** Drops all further data without an error, as when a phone changes its network. */
  die(): void {
    this.isAlive = false;
  }

  private open(): void {
    this.readyState = FakeWebSocket.OPEN;
    this.onopen();
    this.dispatchEvent(new Event('open'));
  }
}

describe('CallSocket', () => {
  let socket: CallSocket;
  beforeEach(() => {
    vi.useFakeTimers();
    vi.stubGlobal('WebSocket', FakeWebSocket);
    connections = [];
    isHostReachable = true;
    delayedReplies = undefined;
    socket = new CallSocket('http://host/rpc');
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  /** Resolves with the number of the connection that has delivered the reply. */
  async function call(signal?: AbortSignal): Promise<number | undefined> {
    const response = await socket.call('/path', new Headers(), new Uint8Array(1), signal);
    return new Uint8Array(await response.arrayBuffer())[0];
  }

  /** Sends a call that the test can let time out. */
  async function startCall(): Promise<{ timeOut(): Promise<void> }> {
    const timeout = new AbortController();
    const reply = call(timeout.signal);
    await vi.advanceTimersByTimeAsync(0);
    return {
      timeOut() {
        timeout.abort('timeout');
        return expect(reply).rejects.toBe('timeout');
      },
    };
  }

  const loseConnection = () => connections.at(-1)!.die();
  /** Timers don't run while a phone sleeps. */
  const sleepForAnHour = () => vi.setSystemTime(Date.now() + HOUR_MS);

  it('keeps slow calls running when another call times out', async () => {
    expect(await call()).toBe(1);
    delayedReplies = [];
    const earlierCall = call();
    const failingCall = await startCall();
    await failingCall.timeOut();
    const laterCall = call();
    await vi.advanceTimersByTimeAsync(CANCEL_TIMEOUT_MS);
    for (const reply of delayedReplies) reply();
    expect(await earlierCall).toBe(1);
    expect(await laterCall).toBe(1);
  });

  it('reconnects if a call times out on a dead connection', async () => {
    expect(await call()).toBe(1);
    loseConnection();
    // When the dead connection is closed, its other calls fail immediately, so that their callers can retry.
    const otherFailure = expect(call()).rejects.toThrow('Error connecting to the host');
    const failingCall = await startCall();
    await failingCall.timeOut();
    const nextCall = call();
    await vi.advanceTimersByTimeAsync(CANCEL_TIMEOUT_MS);
    expect(await nextCall).toBe(2);
    await otherFailure;
  });

  it('reconnects if a call times out on a connection that has delivered other replies since', async () => {
    delayedReplies = [];
    const slowCall = await startCall();
    delayedReplies = undefined;
    expect(await call()).toBe(1);
    loseConnection();
    await slowCall.timeOut();
    const nextCall = call();
    await vi.advanceTimersByTimeAsync(CANCEL_TIMEOUT_MS);
    expect(await nextCall).toBe(2);
  });

  it('reconnects before a call if the connection was idle for an hour', async () => {
    expect(await call()).toBe(1);
    loseConnection();
    sleepForAnHour();
    expect(await call()).toBe(2);
  });

  it('reconnects before a call if the last call timed out an hour ago', async () => {
    expect(await call()).toBe(1);
    loseConnection();
    const failingCall = await startCall();
    await failingCall.timeOut();
    sleepForAnHour();
    expect(await call()).toBe(2);
  });

  it('tries a new connection if the first attempt gets no answer', async () => {
    isHostReachable = false;
    const otherFailure = expect(call()).rejects.toThrow('Error connecting to the host');
    const failingCall = await startCall();
    await failingCall.timeOut();
    isHostReachable = true;
    await vi.advanceTimersByTimeAsync(CANCEL_TIMEOUT_MS);
    await otherFailure;
    expect(await call()).toBe(2);
  });
});
