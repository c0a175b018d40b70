import { randomInt } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DescService } from '@bufbuild/protobuf';
import { type Client, createClient, type Interceptor } from '@connectrpc/connect';
import { createGrpcTransport } from '@connectrpc/connect-node';
import { encryptRsa } from '@/account/password/encryptRsa';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import type { User } from './accounts/users';
import { Backend } from './backend';
import { startGateway } from './gateway/gateway';
import { startImServer } from './im/server';
import { type Listener, listen } from './listen';
import { startWeb } from './web/webServer';

/** A back end on free ports with its own files and its own time, called over real sockets. */
export class TestBackend {
  backend!: Backend;
  /** Milliseconds that its clock is ahead of ours. */
  ahead = 0;
  private listeners: Listener[] = [];
  private readonly folder = mkdtempSync(join(tmpdir(), 'quon-backend-'));

  static async start<T extends TestBackend>(this: new () => T): Promise<T> {
    const world = new this();
    await world.open();
    return world;
  }

  /** Ends everything as a crash would, and starts again on the same files and ports. */
  async restart(): Promise<void> {
    const ports = this.listeners.map(({ port }) => port);
    await this.close();
    await this.open(ports);
  }

  async end(): Promise<void> {
    await this.close();
    rmSync(this.folder, { recursive: true });
  }

  /**
   * Calls a service as whoever holds the token, from where he was last; without one as somebody who isn't signed in.
   */
  call<S extends DescService>(service: S, token = '', headers: Record<string, string> = {}): Client<S> {
    const addHeaders: Interceptor = (next) => (request) => {
      const { users, sessions } = this.backend;
      const { lat = 0, lng = 0 } = users.presence(sessions.userOf(token) ?? 0) ?? {};
      const phone = {
        ...(token && { authorization: `Bearer ${token}` }),
        'x-lat': `${lat}`,
        'x-lng': `${lng}`,
      };
      for (const [name, value] of Object.entries({ ...phone, ...headers })) request.header.set(name, value);
      return next(request);
    };
    return createClient(service, createGrpcTransport({ baseUrl: this.gateway, interceptors: [addHeaders] }));
  }

  get gateway(): string {
    return `http://127.0.0.1:${this.listeners[0]!.port}`;
  }

  /** The store's address, to be followed by a site's name. */
  get web(): string {
    return `http://127.0.0.1:${this.listeners[1]!.port}`;
  }

  /** Somebody with a complete account, signed in. */
  person(known: Partial<User> = {}): { id: number; token: string } {
    const { users, sessions, store } = this.backend;
    const phone = `139${store.nextNumber('testPhone', 10_000_000)}`;
    const { id } = users.create(this.now(), { phone, password: 'x:x', profileComplete: true, ...known });
    return { id, token: sessions.start(id) };
  }

  /** Pulls one of the control interface's levers. */
  async control(lever: string, body?: object): Promise<unknown> {
    const method = body ? 'POST' : 'GET';
    const response = await fetch(`${this.web}/control/${lever}`, {
      method,
      body: body && JSON.stringify(body),
    });
    if (!response.ok) throw new Error(await response.text());
    return response.json();
  }

  /** A password as phones send it. */
  async encrypt(password: string): Promise<string> {
    const { value } = await this.call(Login).getPublicKey({});
    return encryptRsa(value, password);
  }

  private readonly now = () => Date.now() + this.ahead;

  private async open(ports: number[] = []): Promise<void> {
    this.backend = new Backend(this.folder, this.now);
    const servers = [startGateway, startWeb, startImServer];
    this.listeners = await Promise.all(
      servers.map(async (start, n) =>
        start(this.backend, { host: '127.0.0.1', port: ports[n] ?? (await freePort()) }),
      ),
    );
  }

  private async close(): Promise<void> {
    await Promise.all(this.listeners.map((listener) => listener.close()));
    this.backend.store.close();
  }
}

/** One that the system gives nobody by itself: it is still free when the back end starts again. */
async function freePort(): Promise<number> {
  for (;;) {
    const port = randomInt(10_000, 32_000);
    const server = createServer();
    const isFree = await listen(server, { host: '127.0.0.1', port }).then(
      () => true,
      () => false,
    );
    await new Promise((resolve) => server.close(resolve));
    if (isFree) return port;
  }
}
