import type { JsonObject } from '@bufbuild/protobuf';
import type { CmdType } from '@/api/schema/gen/im/v1/im_pb';

/** What the rest of the back end asks of the instant-messaging server. */
export interface Messenger {
  /** Tells a user's devices that something changed. Devices that are offline get it when they return. */
  command(userId: number, cmd: CmdType, param?: JsonObject): void;
  /** Delivers a chat message as if its sender ("quon-1001", "QUON_ADMIN") had written it; content has a "type". */
  write(fromUid: string, toUserId: number, content: JsonObject): void;
  /** Ends the user's connections and refuses the tokens with which they were made. */
  disconnect(userId: number): void;
  /** Ends the connections of whoever is no longer logged in. */
  disconnectStrangers(): void;
}
