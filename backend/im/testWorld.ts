import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Backend } from '../backend';
import type { Listener } from '../listener';
import { imUidOf, type User } from '../users';
import { startImServer } from './server';
import { type Login, TestClient } from './testClient';

/** An IM server on a free port, with its people, its files and its own time. */
export class TestWorld {
  backend!: Backend;
  /** Milliseconds that its clock is ahead of ours. */
  ahead = 0;
  private listener!: Listener;
  private readonly folder = mkdtempSync(join(tmpdir(), 'quon-im-'));
  private readonly now = () => Date.now() + this.ahead;

  static async start(): Promise<TestWorld> {
    const world = new TestWorld();
    await world.open();
    return world;
  }

  /** Ends the server as a crash would, and starts it again on the same files and the same port. */
  async restart(): Promise<void> {
    const { port } = this.listener;
    await this.close();
    await this.open(port);
  }

  async end(): Promise<void> {
    await this.close();
    rmSync(this.folder, { recursive: true });
  }

  /** Somebody new, ready to connect. */
  person(known: Partial<User> = {}): Login & { id: number } {
    const { id } = this.backend.users.create(this.now(), known);
    return { id, uid: imUidOf(id), token: this.backend.messenger.tokens.start(id) };
  }

  join(login: Login): Promise<TestClient> {
    return TestClient.join(this.address, login);
  }

  get address(): string {
    return this.backend.messenger.address;
  }

  private async open(port = 0): Promise<void> {
    this.backend = new Backend(this.folder, this.now);
    this.listener = await startImServer(this.backend, { host: '127.0.0.1', port });
  }

  private async close(): Promise<void> {
    await this.listener.close();
    this.backend.store.close();
  }
}
