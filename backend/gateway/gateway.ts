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
import { type Listener, listen } from '../listen';
import { nowhere } from '../places/regions';
import type { Address } from '../settings';
import { addressKey, type Caller, callerKey, readCaller } from './authentication';
import { ApiError, sessionOver, shutOut } from './errors';
import { registerServices } from './services';
import { checkFields } from './validation';

/** Methods for people who aren't signed in yet. */
const openToAll = /^\/(user\.v1\.Login|third\.v1\.Sms)\/|^\/system\.v1\.System\/CheckAppVersion$/;
const longestRequest = 1024 * 1024;
const logout = '/user.v1.User/Logout';

/** Serves all packages over gRPC on plain HTTP/2. What somebody asks is answered once he has been welcomed where he is. */
export async function startGateway(
  backend: Backend,
  address: Address,
  welcome = async (_visitor: Caller) => {},
): Promise<Listener> {
  const server = createServer(
    connectNodeAdapter({
      routes: (router: ConnectRouter) => registerServices(router, backend),
      contextValues: ({ socket }) => createContextValues().set(addressKey, socket.remoteAddress ?? ''),
      interceptors: [answerRefusals(backend), checkSession(backend, welcome), checkFields],
      readMaxBytes: longestRequest,
    }),
  );
  const sessions = new Set<{ destroy(): void }>();
  server.on('session', (session) => {
    sessions.add(session);
    session.once('close', () => sessions.delete(session));
  });
  const close = () =>
    new Promise<void>((resolve) => {
      server.close(() => resolve());
      for (const session of sessions) session.destroy();
    });
  return { port: await listen(server, address), close };
}

/** Puts what went wrong into the caller's language; what nobody foresaw is logged here and says nothing outside. */
function answerRefusals(backend: Backend): Interceptor {
  return (next) => async (request) => {
    const path = new URL(request.url).pathname;
    const caller = readCaller(request.header, (token) => backend.sessions.userOf(token));
    request.contextValues.set(callerKey, caller.userId ? caller : undefined);
    try {
      const fault = backend.faults.meet(path, caller.userId);
      if (fault?.delay) await wait(fault.delay);
      if (fault?.code) throw new ConnectError(fault.message ?? '', fault.code);
      return await next(request);
    } catch (error) {
      if (error instanceof ConnectError) throw error;
      if (error instanceof ApiError) throw new ConnectError(error.textIn(caller.language), error.code);
      console.error(`${path} failed:`, error);
      const text =
        caller.language === 'zh' ? '服务器开小差了，请稍后再试' : 'Something went wrong. Try again later';
      throw new ConnectError(text, Code.Internal);
    }
  };
}

/** The one place that decides whether somebody may call at all. */
function checkSession(backend: Backend, welcome: (visitor: Caller) => Promise<void>): Interceptor {
  return (next) => async (request) => {
    const path = new URL(request.url).pathname;
    const caller = request.contextValues.get(callerKey);
    if (!openToAll.test(path)) {
      if (!caller) throw sessionOver();
      // That is no sign of life: a phone without a network may say it days later.
      if (path === logout) return next(request);
      const ban = backend.bans.of(caller.userId, 'account');
      if (ban) throw shutOut(ban.reason);
      noteVisit(backend, caller);
      await welcome(caller);
    }
    return next(request);
  };
}

const noteEvery = 60_000;

/** Every call is a sign of life, but not every one is worth writing down. */
function noteVisit({ users, now }: Backend, caller: Caller): void {
  const { userId, language, isLocated } = caller;
  const last = users.presence(userId);
  const here = isLocated ? (caller.here ?? nowhere) : undefined;
  const moved = here && (here.lat !== last?.lat || here.lng !== last.lng);
  if (moved || language !== last?.language || now() - (last?.at ?? 0) > noteEvery) {
    users.seen(userId, now(), here, language);
  }
}
