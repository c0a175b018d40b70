/**
 * What the IM client needs from the platform. The client itself uses neither the DOM nor the app's services.
 */
export interface ImPorts {
  openSocket: OpenSocket;
  clock: Clock;
  /** Like `Math.random`. */
  random(): number;
  /** Must be cryptographically secure. */
  randomBytes(length: number): Uint8Array;
  /** Returns the phone's current networks. `hasNetwork` tells whether the phone is online. */
  networkKinds(): Promise<readonly NetworkKind[]>;
  preferences: Preferences;
  log: Log;
}

export type NetworkKind = 'wifi' | 'mobile' | 'ethernet' | 'vpn' | 'bluetooth' | 'other' | 'none';

export const hasNetwork = (kinds: readonly NetworkKind[]): boolean =>
  kinds.length > 0 && !kinds.includes('none');

type OpenSocket = (host: string, port: number, signal: AbortSignal) => Promise<ImSocket>;

/** One open TCP connection. */
export interface ImSocket {
  /** Call this once, as soon as the socket is open. After `close`, no listener is called. */
  listen(listeners: SocketListeners): void;
  /** Resolves when the bytes have been passed to the network. */
  write(bytes: Uint8Array): Promise<void>;
  close(): void;
}

export interface SocketListeners {
  /** The listener may keep the chunk: the socket doesn't reuse its memory. */
  data(chunk: Uint8Array): void;
  error(error: unknown): void;
  end(): void;
}

export interface Clock {
  /** In milliseconds since 1970. */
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

/** Storage for small values that survive a restart of the app. */
export interface Preferences {
  get(key: string): Promise<string | undefined>;
  /** Parses a stored JSON string. Returns `missing` if the string doesn't exist or is invalid. */
  readJson<Value>(key: string, missing: Value): Value;
  /** Stores a value. If the phone's storage is full, the value is lost when the app is closed. */
  set(key: string, value: string): Promise<unknown>;
}

/** Never log tokens, keys or message content. */
export interface Log {
  debug(text: string): void;
  error(text: string): void;
}
