import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { ChannelType, CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import { MessageFlag, PacketType, type RecvPacket } from '@/im/client/wire/packets';
import { CmdContent } from '@/im/contents';
import type { Collection, Store } from '../storage/store';
import type { Devices } from './devices';

/** These tell of a moment. Hours later they would be wrong, or the sync has told the same already. */
const MOMENTARY = new Set([
  CmdType.SyncCmd,
  CmdType.Block,
  CmdType.NewUser,
  CmdType.NewClub,
  CmdType.UnreadClear,
]);

interface Kept {
  uid: string;
  cmd: CmdType;
  param: JsonObject;
  /** Rises over all people: a phone remembers one number, whoever uses it. */
  version: number;
}

/** Steers the clients: tells an account's devices what changed, now or when they return. */
export class Commands {
  private readonly kept: Collection<Kept>;
  private readonly byPerson;

  constructor(
    private readonly store: Store,
    private readonly devices: Devices,
  ) {
    this.kept = store.collection('im_commands');
    this.byPerson = this.kept.groupBy((command) => command.uid);
  }

  push(uid: string, cmd: CmdType, param: JsonObject = {}): void {
    // Visits are counted. A device fetches each of them once; a command sent to it could get lost or come twice.
    const isCounted = cmd === CmdType.NewVisitor;
    const packet = isCounted ? commandPacket(uid, CmdType.SyncCmd, {}) : commandPacket(uid, cmd, param);
    for (const device of this.devices.of(uid)) device.deliver(packet);
    if (MOMENTARY.has(cmd)) return;
    const version = this.store.nextNumber('im_command');
    // Any other command can be obeyed twice, and its last copy says all.
    const key = `${uid} ${cmd} ${isCounted ? version : JSON.stringify(param)}`;
    this.kept.delete(key);
    this.kept.put(key, { uid, cmd, param, version });
  }

  /** The host has seen who was there: a phone that hasn't heard of it yet needn't count them. */
  forgetVisits(uid: string): void {
    for (const { cmd, version } of this.byPerson.of(uid))
      if (cmd === CmdType.NewVisitor) this.kept.delete(`${uid} ${cmd} ${version}`);
  }

  /** The oldest commands after a version. */
  since(uid: string, version: number, limit: number): Kept[] {
    const missed = this.byPerson.of(uid).filter((command) => command.version > version);
    return missed.sort((a, b) => a.version - b.version).slice(0, limit);
  }

  has(uid: string): boolean {
    return this.byPerson.count(uid) > 0;
  }
}

function commandPacket(uid: string, cmd: CmdType, param: JsonObject): RecvPacket {
  return {
    type: PacketType.recv,
    flags: MessageFlag.noPersist,
    setting: 0,
    msgKey: '',
    fromUID: systemAccounts.house,
    channelId: uid,
    channelType: ChannelType.ChannelTypePerson,
    expire: 0,
    clientMsgNo: randomUUID(),
    messageId: '0',
    messageSeq: 0,
    messageTime: Math.floor(Date.now() / 1000),
    topic: '',
    payload: JSON.stringify({ cmd: CmdType[cmd], param, type: CmdContent.type }),
  };
}
