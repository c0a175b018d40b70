/** What the IM client needs from outside. Nothing in this folder reaches for the page, the phone or the app. */
export interface ImPorts {
  openSocket: OpenSocket;
  clock: Clock;
  /** A number in [0, 1): spreads reconnects, so that clients don't return all at once. */
  random(): number;
  /** Bytes fit for keys. */
  randomBytes(length: number): Uint8Array;
  /** The kinds of network that the phone has now; empty or with 'none' when there is none. */
  networkKinds(): Promise<readonly NetworkKind[]>;
  preferences: Preferences;
  log: Log;
}

export type NetworkKind = 'wifi' | 'mobile' | 'ethernet' | 'vpn' | 'bluetooth' | 'other' | 'none';

export type OpenSocket = (host: string, port: number, givenUp: AbortSignal) => Promise<ImSocket>;

/** One open TCP connection. */
export interface ImSocket {
  /** Called once, in the turn in which the socket was handed over. After `close` no listener is called. */
  listen(listeners: SocketListeners): void;
  /** Resolves when the bytes have left for the network. */
  write(bytes: Uint8Array): Promise<void>;
  close(): void;
}

export interface SocketListeners {
  /** The chunk belongs to the listener: the socket doesn't reuse its memory. */
  data(chunk: Uint8Array): void;
  error(error: unknown): void;
  end(): void;
}

export interface Clock {
  /** Milliseconds since 1970. */
  now(): number;
  setTimeout(callback: () => void, ms: number): Timer;
  clearTimeout(timer: Timer | undefined): void;
  setInterval(callback: () => void, ms: number): Timer;
  clearInterval(timer: Timer | undefined): void;
}

export type Timer = ReturnType<typeof globalThis.setTimeout>;

export const systemClock: Clock = {
  now: () => Date.now(),
  setTimeout: (callback, ms) => setTimeout(callback, ms),
  clearTimeout: (timer) => clearTimeout(timer),
  setInterval: (callback, ms) => setInterval(callback, ms),
  clearInterval: (timer) => clearInterval(timer),
};

/** A few small values that outlive the process: the device id and the schema version of each account. */
export interface Preferences {
  get(key: string): Promise<string | undefined>;
  /** A text that holds JSON; a damaged one is missing. */
  readJson<Value>(key: string, missing: Value): Value;
  /** On a full phone, the value holds until the app ends. */
  set(key: string, value: string): Promise<unknown>;
}

/** Lines for developers. They never hold a token, a key or a message's content. */
export interface Log {
  debug(text: string): void;
  error(text: string): void;
}
