import { randomInt } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DescService } from '@bufbuild/protobuf';
import { type Client, createClient, type Interceptor } from '@connectrpc/connect';
import { createGrpcTransport } from '@connectrpc/connect-node';
import { encryptRsa } from '@/account/password/encryptRsa';
import type { SystemAccount } from '@/api/client/systemAccounts';
import { Login } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf, type User } from './accounts/users';
import { Backend } from './backend';
import { startGateway } from './gateway/gateway';
import type { Message } from './im/messageLog';
import { startImServer } from './im/server';
import type { Listener } from './listen';
import type { ReviewKind } from './moderation/reviews';
import { startWebServer } from './web/webServer';

export interface TestUser {
  id: number;
  /** The token of the user's session at the gateway. */
  token: string;
}

/** A back end with its own ports, data folder and clock. Tests call it over real sockets. */
export class TestBackend {
  backend!: Backend;
  /** How far the back end's clock is ahead of the real time, in milliseconds. */
  clockOffset = 0;
  /** The gateway, the web server and the IM server, in this order. */
  private listeners: Listener[] = [];
  private readonly folder = mkdtempSync(join(tmpdir(), 'quon-backend-'));

  static async start<T extends TestBackend>(this: new () => T): Promise<T> {
    const server = new this();
    await server.open();
    return server;
  }

  /** Closes all connections and starts the servers again with the same data and ports. */
  async restart(): Promise<void> {
    const ports = this.listeners.map(({ port }) => port);
    await this.close();
    await this.open(ports);
  }

  async end(): Promise<void> {
    await this.close();
    rmSync(this.folder, { recursive: true });
  }

  /** A client for a service, logged in with this session token. It sends the user's last known position. */
  client<S extends DescService>(service: S, token = '', headers: Record<string, string> = {}): Client<S> {
    const addHeaders: Interceptor = (next) => (request) => {
      const { users, sessions } = this.backend;
      const { lat = 0, lng = 0 } = users.presence(sessions.userOf(token) ?? 0) ?? {};
      const defaultHeaders = {
        ...(token && { authorization: `Bearer ${token}` }),
        'x-lat': `${lat}`,
        'x-lng': `${lng}`,
      };
      for (const [name, value] of Object.entries({ ...defaultHeaders, ...headers }))
        request.header.set(name, value);
      return next(request);
    };
    return createClient(service, createGrpcTransport({ baseUrl: this.gateway, interceptors: [addHeaders] }));
  }

  get gateway(): string {
    return `http://127.0.0.1:${this.listeners[0]!.port}`;
  }

  /** URL of the web server. Append a path, such as "/control". */
  get web(): string {
    return `http://127.0.0.1:${this.listeners[1]!.port}`;
  }

  /** Creates a user with a complete profile, and logs them in. */
  createUser(known: Partial<User> = {}): TestUser {
    const { users, sessions, store } = this.backend;
    const phone = `139${store.nextNumber('testPhone', 10_000_000)}`;
    // The account needs a password to be complete, but tests don't log in with this one.
    const { id } = users.create(this.now(), { phone, password: 'x:x', profileComplete: true, ...known });
    return { id, token: sessions.start(id) };
  }

  async control(name: string, body?: object): Promise<unknown> {
    const method = body ? 'POST' : 'GET';
    const response = await fetch(`${this.web}/control/${name}`, {
      method,
      body: body && JSON.stringify(body),
    });
    if (!response.ok) throw new Error(await response.text());
    return response.json();
  }

  /** Approves something that waits for a review, as a reviewer would. */
  approve(kind: ReviewKind, id: string | number): void {
    this.backend.reviews.decide(kind, id, true);
  }

  reject(kind: ReviewKind, id: string | number): void {
    this.backend.reviews.decide(kind, id, false);
  }

  /** The messages in a user's chat with a system account, a user or a group, including recalled ones. */
  chatOf(userId: number, channelId: string): readonly Message[] {
    const { chats } = this.backend.messenger;
    return chats.log.messagesIn(chats.roomOf(imUidOf(userId), channelId));
  }

  /** The English texts that a system account has sent to a user, including recalled ones. */
  noticesTo(userId: number, from: SystemAccount): string[] {
    return this.chatOf(userId, from).map(({ content }) => JSON.parse(content).english.text.content);
  }

  /** Encrypts a password in the same way as the app. */
  async encryptPassword(password: string): Promise<string> {
    const { value } = await this.client(Login).getPublicKey({});
    return encryptRsa(value, password);
  }

  private readonly now = () => Date.now() + this.clockOffset;

  private async open(ports: number[] = []): Promise<void> {
    this.backend = new Backend(this.folder, this.now);
    const servers = [startGateway, startWebServer, startImServer];
    this.listeners = await Promise.all(
      servers.map((start, index) => {
        const port = ports[index];
        const startOn = (port: number) => start(this.backend, { host: '127.0.0.1', port });
        return port === undefined ? startOnFreePort(startOn) : startOn(port);
      }),
    );
  }

  private async close(): Promise<void> {
    await Promise.all(this.listeners.map((listener) => listener.close()));
    this.backend.store.close();
  }
}

/**
 * Chooses a port from a range that the system doesn't use for other connections, so that the port is still
 * free after a restart.
 */
async function startOnFreePort(startOn: (port: number) => Promise<Listener>): Promise<Listener> {
  for (;;) {
    try {
      return await startOn(randomInt(10_000, 32_000));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
    }
  }
}
