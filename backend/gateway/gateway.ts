import { createServer } from 'node:http2';
import { setTimeout as wait } from 'node:timers/promises';
import {
  Code,
  ConnectError,
  type ConnectRouter,
  createContextValues,
  type Interceptor,
} from '@connectrpc/connect';
import { connectNodeAdapter } from '@connectrpc/connect-node';
import type { Backend } from '../backend';
import { MINUTE } from '../clock';
import { languageOf } from '../formatting';
import { type Listener, listen } from '../listen';
import { unknownPosition } from '../places/regions';
import type { Address } from '../settings';
import { addressKey, type Caller, callerKey, readCaller } from './authentication';
import { ApiError, accountBanned, sessionExpired } from './errors';
import { registerServices } from './services';
import { checkFields } from './validation';

/** Methods that need no login. */
const publicMethods = /^\/(user\.v1\.Login|third\.v1\.Sms)\/|^\/system\.v1\.System\/CheckAppVersion$/;
const MAX_REQUEST_BYTES = 1024 * 1024;
const logoutPath = '/user.v1.User/Logout';

/**
 * Serves all gRPC packages of the simulated back end over plain HTTP/2. `beforeCall` runs before each call of a
 * logged-in user.
 */
export async function startGateway(
  backend: Backend,
  address: Address,
  beforeCall = async (_caller: Caller) => {},
): Promise<Listener> {
  const server = createServer(
    connectNodeAdapter({
      routes: (router: ConnectRouter) => registerServices(router, backend),
      contextValues: ({ socket }) => createContextValues().set(addressKey, socket.remoteAddress ?? ''),
      // Each interceptor wraps those below it. `identifyCaller` comes first, because later interceptors need
      // the caller. `translateErrors` catches the errors of all interceptors below it.
      interceptors: [
        identifyCaller(backend),
        translateErrors,
        simulateFaults(backend),
        checkSession(backend),
        recordPresence(backend, beforeCall),
        checkFields,
      ],
      readMaxBytes: MAX_REQUEST_BYTES,
    }),
  );
  const connections = new Set<{ destroy(): void }>();
  // Node calls an HTTP/2 connection a session.
  server.on('session', (connection) => {
    connections.add(connection);
    connection.once('close', () => connections.delete(connection));
  });
  const close = () =>
    new Promise<void>((resolve) => {
      server.close(() => resolve());
      for (const connection of connections) connection.destroy();
    });
  return { port: await listen(server, address), close };
}

/** Makes the signed-in caller available to `callerOf`. */
function identifyCaller({ sessions }: Backend): Interceptor {
  return (next) => (request) => {
    const caller = readCaller(request.header, (token) => sessions.userOf(token));
    request.contextValues.set(callerKey, caller);
    return next(request);
  };
}

/**
 * Translates errors into the caller's language. Unexpected errors are logged, and the caller gets a general
 * message.
 */
const translateErrors: Interceptor = (next) => async (request) => {
  try {
    return await next(request);
  } catch (error) {
    if (error instanceof ConnectError) throw error;
    const language = languageOf(request.header.get('x-language'));
    if (error instanceof ApiError) throw new ConnectError(error.textIn(language), error.code);
    console.error(`${pathOf(request)} failed:`, error);
    const text = language === 'zh' ? '服务器开小差了，请稍后再试' : 'Something went wrong. Try again later';
    throw new ConnectError(text, Code.Internal);
  }
};

/**
 * Delays calls or makes them fail, as requested through `/control`. This is always enabled, because the
 * simulated back end only serves tests and developers.
 */
function simulateFaults({ faults }: Backend): Interceptor {
  return (next) => async (request) => {
    const caller = request.contextValues.get(callerKey);
    const fault = faults.take(pathOf(request), caller?.userId ?? 0);
    if (fault?.delayMs) await wait(fault.delayMs);
    if (fault?.code) throw new ConnectError(fault.message ?? '', fault.code);
    return next(request);
  };
}

/** Rejects calls without a valid session. Banned users can only log out. */
function checkSession({ bans }: Backend): Interceptor {
  return (next) => (request) => {
    const path = pathOf(request);
    if (publicMethods.test(path)) return next(request);
    const caller = request.contextValues.get(callerKey);
    if (!caller) throw sessionExpired();
    const ban = bans.of(caller.userId, 'account');
    if (ban && path !== logoutPath) throw accountBanned(ban.reason);
    return next(request);
  };
}

/** Records that the caller is online, and then runs `beforeCall`. */
function recordPresence(backend: Backend, beforeCall: (caller: Caller) => Promise<void>): Interceptor {
  return (next) => async (request) => {
    const path = pathOf(request);
    const caller = request.contextValues.get(callerKey);
    // A logout doesn't count as activity, because a phone that was offline may send it days later.
    if (caller && !publicMethods.test(path) && path !== logoutPath) {
      updatePresence(backend, caller);
      await beforeCall(caller);
    }
    return next(request);
  };
}

/** Package, service and method of a call, such as "/feed.v1.Post/LikePost". */
const pathOf = ({ url }: { url: string }) => new URL(url).pathname;

const PRESENCE_INTERVAL_MS = MINUTE;

/**
 * Stores when the user was last active, which is the time of their latest API call. If neither their position
 * nor their language has changed, the time is stored only once a minute.
 */
function updatePresence({ users, now }: Backend, caller: Caller): void {
  const { userId, language, sendsPosition } = caller;
  const last = users.presence(userId);
  // If the device no longer knows or shares its position, the old one is removed.
  const position = sendsPosition ? (caller.position ?? unknownPosition) : undefined;
  const hasMoved = position && (position.lat !== last?.lat || position.lng !== last.lng);
  if (hasMoved || language !== last?.language || now() - (last?.at ?? 0) > PRESENCE_INTERVAL_MS) {
    users.setPresence(userId, now(), position, language);
  }
}
