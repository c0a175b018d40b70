import { create, type JsonValue, type Message } from '@bufbuild/protobuf';
import { type ConnectRouter, createRouterTransport, type Interceptor } from '@connectrpc/connect';
import { configureApi } from './environment';
import { mergeProto3Json } from './protoJson';

/**
 * For tests: connects the API client to a fake server with the given routes, and to fake app state that tests
 * can read and change. The signed-in user has the id 7.
 */
export function fakeApi(routes: (router: ConnectRouter) => void) {
  const calls: { path: string; request: Message; headers: Headers }[] = [];
  const session = {
    token: 'token-1',
    userId: 7,
    loggingOut: false,
    firstRegister: false,
    /** Returns a new signal each time, because Node warns if many calls listen to the same one. */
    get requestSignal() {
      return new AbortController().signal;
    },
    expiryMessage: 'loginExpired',
    logouts: [] as string[],
    logout({ message }: { message: string }) {
      session.token = '';
      session.logouts.push(message);
    },
  };
  const stored = new Map<string, unknown>();
  const cached = new Map<string, JsonValue>();
  const toasts: string[] = [];
  const store = (key: string, value: unknown) => stored.set(key, value);

  const ui = {
    toast: (text: string) => toasts.push(text),
    text: (key: string) => key,
    language: 'zh',
    isWaiting: false,
    hasJustTapped: false,
  };
  const recordCall: Interceptor = (next) => (call) => {
    const { pathname } = new URL(call.url);
    calls.push({ path: pathname, request: call.message as Message, headers: call.header });
    return next(call);
  };
  configureApi({
    transport: createRouterTransport(routes, { transport: { interceptors: [recordCall] } }),
    session,
    device: { appVersion: '1.0.0' },
    isUsedOnOtherDevice: false,
    store: {
      getString: (key) => (stored.get(key) as string | undefined) ?? '',
      getDouble: (key) => (stored.get(key) as number | undefined) ?? 0,
      setString: store,
      setInt: store,
      setDouble: store,
      setBool: store,
    },
    cache: {
      cacheReplyJson: (key, value) => cached.set(key, value),
      remove: (key) => cached.delete(key),
      readMessage: async (key, schema) =>
        cached.has(key)
          ? mergeProto3Json(schema, create(schema), cached.get(key)!, { ignoreUnknownFields: true })
          : undefined,
    },
    ui,
  });
  return { calls, session, stored, cached, toasts, ui };
}
