import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Bans } from '../bans';
import { Relations } from '../relations';
import { Store } from '../store';
import { imUidOf, type User, Users } from '../users';
import { type ImServer, startImServer } from './server';
import { type Login, TestClient } from './testClient';

/** An IM server on a free port, with its people, its files and its own time. */
export class TestWorld {
  server!: ImServer;
  users!: Users;
  relations!: Relations;
  bans!: Bans;
  /** Milliseconds that its clock is ahead of ours. */
  ahead = 0;
  private store!: Store;
  private readonly folder = mkdtempSync(join(tmpdir(), 'quon-im-'));
  private readonly now = () => Date.now() + this.ahead;

  static async start(): Promise<TestWorld> {
    const world = new TestWorld();
    await world.open();
    return world;
  }

  /** Ends the server as a crash would, and starts it again on the same files and the same port. */
  async restart(): Promise<void> {
    const port = Number(this.server.address.split(':')[1]);
    await this.server.close();
    this.store.close();
    await this.open(port);
  }

  async end(): Promise<void> {
    await this.server.close();
    this.store.close();
    rmSync(this.folder, { recursive: true });
  }

  /** Somebody new, ready to connect. */
  person(known: Partial<User> = {}): Login & { id: number } {
    const { id } = this.users.create(this.now(), known);
    return { id, uid: imUidOf(id), token: this.server.tokens.start(id) };
  }

  join(login: Login): Promise<TestClient> {
    return TestClient.join(this.server.address, login);
  }

  private async open(port = 0): Promise<void> {
    this.store = new Store(this.folder);
    this.users = new Users(this.store);
    this.relations = new Relations(this.store, this.now);
    this.bans = new Bans(this.store, this.now);
    const parts = { store: this.store, users: this.users, relations: this.relations, bans: this.bans };
    this.server = await startImServer({ ...parts, now: this.now }, { host: '127.0.0.1', port });
  }
}
