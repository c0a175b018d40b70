import type { DescMessage, JsonValue, MessageShape } from '@bufbuild/protobuf';
import type { Transport } from '@connectrpc/connect';

/** What the API client needs from the app around it; the app hands it over once, at start-up. */
export interface ApiEnvironment {
  /** Reaches the gateway. Every failure arrives as a gRPC status, an unreachable gateway as "unavailable". */
  transport: Transport;
  session: ApiSession;
  device: { readonly appVersion: string };
  /** Another phone uses the account: where this one is says nothing of its user. */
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
  /** The account was registered on this phone and its first steps are still to come. */
  firstRegister: boolean;
  /** Ends the session and shows the message on the login page. */
  logout(options: { message: string }): unknown;
}

/** The key-value store: reading is synchronous and gives '' or 0 for a missing key. */
export interface ApiStore {
  getString(key: string): string;
  getDouble(key: string): number;
  setString(key: string, value: string): unknown;
  setInt(key: string, value: number): unknown;
  setDouble(key: string, value: number): unknown;
  setBool(key: string, value: boolean): unknown;
}

export interface ApiUi {
  /** Shows a short text, for 3 s unless told otherwise. `modal` keeps touches from the page; a tap closes it. */
  toast(text: string, options?: { durationMs?: number; modal?: boolean }): unknown;
  /** The text of a key in the current language. */
  text(key: string): string;
  /** The user sees the loading sign, and nothing else until it goes. */
  readonly isWaiting: boolean;
  /** The user has tapped something within the last few seconds. */
  readonly isTouched: boolean;
  /** The language in force: "zh" or "en". */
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
