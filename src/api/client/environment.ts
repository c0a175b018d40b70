import type { DescMessage, JsonValue, MessageShape } from '@bufbuild/protobuf';
import type { Transport } from '@connectrpc/connect';

/** The parts of the app that the API client needs. The app sets them once at start-up. */
export interface ApiEnvironment {
  /** Connects to the gateway. If the gateway can't be reached, calls fail with the code "unavailable". */
  transport: Transport;
  session: ApiSession;
  device: { readonly appVersion: string };
  /**
   * Whether another device now uses the account. If so, this phone doesn't report its own position as the
   * user's.
   */
  readonly isUsedOnOtherDevice: boolean;
  store: ApiStore;
  cache: {
    cacheReplyJson(key: string, value: JsonValue): unknown;
    remove(key: string): unknown;
    readMessage<Schema extends DescMessage>(
      key: string,
      schema: Schema,
    ): Promise<MessageShape<Schema> | undefined>;
  };
  ui: ApiUi;
}

export interface ApiSession {
  /** Empty while nobody is logged in. */
  readonly token: string;
  /** The signed-in user's id, 0 while no profile is loaded. */
  readonly userId: number;
  readonly loggingOut: boolean;
  /**
   * Aborted when the user has logged out. Requests that are still running then fail, so that no reply reaches
   * the next user. Each login creates a new signal.
   */
  readonly requestSignal: AbortSignal;
  /**
   * True after an account was registered on this phone, until the server has received the user's first
   * position.
   */
  firstRegister: boolean;
  /** What to tell the user if the server no longer accepts the token. */
  readonly expiryMessage: string;
  /** Ends the session and shows the message on the login page. `loggingOut` is true from now on. */
  logout(options: { message: string }): unknown;
}

/** The key-value store. Reading is synchronous and returns '' or 0 for missing keys. */
export interface ApiStore {
  getString(key: string): string;
  getDouble(key: string): number;
  setString(key: string, value: string): unknown;
  setInt(key: string, value: number): unknown;
  setDouble(key: string, value: number): unknown;
  setBool(key: string, value: boolean): unknown;
}

export interface ApiUi {
  /**
   * Shows a short message, by default for 3 s. With `modal`, the message blocks the page until it disappears
   * or the user taps the screen.
   */
  toast(text: string, options?: { durationMs?: number; modal?: boolean }): unknown;
  text(key: string): string;
  /** Whether a loading indicator covers the screen. */
  readonly isWaiting: boolean;
  /** Whether the user has tapped something within the last few seconds. */
  readonly hasJustTapped: boolean;
  /** The app's language: "zh" or "en". */
  readonly language: string;
}

let current: ApiEnvironment | undefined;

export function configureApi(environment: ApiEnvironment): void {
  current = environment;
}

export function apiEnvironment(): ApiEnvironment {
  if (!current) throw new Error('The API client was used before configureApi');
  return current;
}
