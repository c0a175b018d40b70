import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { ChannelType, CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import { MessageFlag, PacketType, type RecvPacket } from '@/im/client/wire/packets';
import { CmdContent } from '@/im/contents';
import type { Collection, Store } from '../storage/store';
import type { Devices } from './devices';

/** Commands that only matter immediately. Later they would be wrong, or the next sync brings the same information. */
const LIVE_ONLY = new Set([
  CmdType.SyncCmd,
  CmdType.Block,
  CmdType.NewUser,
  CmdType.NewClub,
  CmdType.UnreadClear,
]);

interface StoredCommand {
  uid: string;
  cmd: CmdType;
  param: JsonObject;
  /** Increases across all users: a phone stores a single number, even if several accounts use the phone. */
  version: number;
}

/** Notifies a user's devices of changes, immediately or when they reconnect. */
export class Commands {
  private readonly stored: Collection<StoredCommand>;
  private readonly byUser;

  constructor(
    private readonly store: Store,
    private readonly devices: Devices,
  ) {
    this.stored = store.collection('im_commands');
    this.byUser = this.stored.indexBy((command) => command.uid);
  }

  send(uid: string, cmd: CmdType, param: JsonObject = {}): void {
    // Devices count visits, so a lost or repeated command would be wrong. They are told to fetch these commands.
    const isCounted = cmd === CmdType.NewVisitor;
    const packet = isCounted ? commandPacket(uid, CmdType.SyncCmd, {}) : commandPacket(uid, cmd, param);
    for (const device of this.devices.of(uid)) device.deliver(packet);
    if (LIVE_ONLY.has(cmd)) return;
    const version = this.store.nextNumber('im_command');
    // All other commands can be executed twice, so only the latest copy is stored.
    const key = `${uid} ${cmd} ${isCounted ? version : JSON.stringify(param)}`;
    this.stored.delete(key);
    this.stored.put(key, { uid, cmd, param, version });
  }

  /** Call this when the user has seen the list of visitors: devices that missed these commands must not count them. */
  deleteVisitorCommands(uid: string): void {
    for (const { cmd, version } of this.byUser.of(uid))
      if (cmd === CmdType.NewVisitor) this.stored.delete(`${uid} ${cmd} ${version}`);
  }

  /** The commands after a version, oldest first. */
  since(uid: string, version: number, limit: number): StoredCommand[] {
    const missed = this.byUser.of(uid).filter((command) => command.version > version);
    return missed.sort((a, b) => a.version - b.version).slice(0, limit);
  }

  has(uid: string): boolean {
    return this.byUser.count(uid) > 0;
  }
}

function commandPacket(uid: string, cmd: CmdType, param: JsonObject): RecvPacket {
  return {
    type: PacketType.recv,
    flags: MessageFlag.noPersist,
    setting: 0,
    msgKey: '',
    fromUID: systemAccounts.admin,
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
