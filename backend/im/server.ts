import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import type { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { Bans } from '../bans';
import type { Clock } from '../clock';
import type { Messenger } from '../messenger';
import type { Relations } from '../relations';
import { Sessions } from '../sessions';
import { type Address, formatAddress } from '../settings';
import type { Store } from '../store';
import { imUidOf, type Users } from '../users';
import { Actions } from './actions';
import { Chats, type Outcome, type Outgoing } from './chats';
import { History } from './history';
import { People } from './people';
import { Swaps } from './swaps';
import { TcpServer } from './tcpServer';

export interface ImServerParts {
  store: Store;
  users: Users;
  relations: Relations;
  bans: Bans;
  now: Clock;
}

/** Starts the server on this address; port 0 takes any free one. */
export async function startImServer(parts: ImServerParts, address: Address): Promise<ImServer> {
  const server = new ImServer(parts);
  await server.listen(address);
  return server;
}

/** The instant-messaging server: TCP for the clients, `Messenger` for the rest of the back end. */
export class ImServer implements Messenger {
  readonly chats: Chats;
  readonly actions: Actions;
  readonly history: History;
  readonly swaps: Swaps;
  /** Logins of the TCP server, apart from those of the gateway. */
  readonly tokens: Sessions;
  private readonly tcp: TcpServer;
  /** host:port, as clients are told. */
  address = '';

  constructor({ store, users, relations, bans, now }: ImServerParts) {
    this.chats = new Chats(store, new People(users, relations, bans), now);
    this.actions = new Actions(this.chats, now);
    this.history = new History(this.chats);
    this.swaps = new Swaps(store, this.chats, now);
    this.tokens = new Sessions(store, now, 'im_sessions');
    this.tcp = new TcpServer(this.chats, this.tokens);
  }

  async listen({ host, port }: Address): Promise<void> {
    this.address = formatAddress({ host, port: await this.tcp.listen({ host, port }) });
  }

  close(): Promise<void> {
    return this.tcp.close();
  }

  command(userId: number, cmd: CmdType, param?: JsonObject): void {
    this.chats.commands.push(imUidOf(userId), cmd, param);
  }

  write(fromUid: string, toUserId: number, content: JsonObject): void {
    this.chats.post(fromUid, outgoing(imUidOf(toUserId), content));
  }

  disconnect(userId: number): void {
    this.tokens.endAll(userId);
    for (const device of this.chats.devices.of(imUidOf(userId))) device.leave();
  }

  /** Lets a user write, under the rules that hold for everybody: the outcome tells whether it was taken. */
  sendAs(uid: string, channelId: string, content: JsonObject): Outcome {
    return this.chats.send(uid, outgoing(channelId, content));
  }
}

const outgoing = (to: string, content: JsonObject): Outgoing => ({
  to,
  clientMsgNo: randomUUID(),
  content: JSON.stringify(content),
});
