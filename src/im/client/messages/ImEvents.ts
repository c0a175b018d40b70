import type { Log } from '../ports';
import type { Arrivals } from '../store/Inbox';
import type { ChannelKey, ChannelRecord, ConversationItem, MessageRecord } from '../store/records';
import { type CmdRecord, readCommand } from './commands';
import { Listeners } from './Listeners';

/**
 * `live`: new messages, few enough to announce. `catchUp`: many messages that were sent while the phone was offline.
 * `history`: old messages that only this phone didn't have.
 */
export type ArrivalKind = 'live' | 'catchUp' | 'history';

/**
 * Everything that the IM client tells the app. Each event comes after the change has been stored, and carries the
 * records as they are now.
 */
export class ImEvents {
  /** One message changed: its sending ended, or the server said something of it. */
  readonly messageRefreshed: Listeners<[MessageRecord]>;
  /** Messages that are new here, oldest first. */
  readonly newMessages: Listeners<[messages: readonly MessageRecord[], kind: ArrivalKind]>;
  /** The server has got a message of the user. */
  readonly messageAccepted: Listeners<[MessageRecord]>;
  /** The user deleted his message while it was on its way, and the server got it all the same. */
  readonly sentAfterDelete: Listeners<[MessageRecord]>;
  /** A message of the user was stored and is about to be sent. */
  readonly messageStored: Listeners<[MessageRecord]>;
  readonly messageDeleted: Listeners<[clientMsgNo: string]>;
  readonly channelCleared: Listeners<[ChannelKey]>;
  readonly conversationsRefreshed: Listeners<[readonly ConversationItem[]]>;
  readonly conversationDeleted: Listeners<[ChannelKey]>;
  readonly allConversationsCleared: Listeners<[]>;
  readonly channelRefreshed: Listeners<[ChannelRecord]>;
  readonly command: Listeners<[CmdRecord]>;

  constructor(log: Log) {
    this.messageRefreshed = new Listeners(log);
    this.newMessages = new Listeners(log);
    this.messageAccepted = new Listeners(log);
    this.sentAfterDelete = new Listeners(log);
    this.messageStored = new Listeners(log);
    this.messageDeleted = new Listeners(log);
    this.channelCleared = new Listeners(log);
    this.conversationsRefreshed = new Listeners(log);
    this.conversationDeleted = new Listeners(log);
    this.allConversationsCleared = new Listeners(log);
    this.channelRefreshed = new Listeners(log);
    this.command = new Listeners(log);
  }

  announce(arrivals: Arrivals, kind: ArrivalKind = 'live'): void {
    for (const channel of arrivals.channels) this.channelRefreshed.notify(channel);
    for (const channel of arrivals.cleared) this.channelCleared.notify(channel);
    for (const message of arrivals.accepted) this.noteAccepted(message);
    if (arrivals.messages.length > 0) this.newMessages.notify(arrivals.messages, kind);
    this.refreshConversations(arrivals.conversations);
    for (const { message, newestRow } of arrivals.commands) {
      const command = readCommand(message, newestRow);
      if (command) this.command.notify(command);
    }
  }

  /** The server has an own message. */
  noteAccepted(message: MessageRecord): void {
    if (message.isDeleted) {
      this.sentAfterDelete.notify(message);
    } else {
      this.messageRefreshed.notify(message);
      this.messageAccepted.notify(message);
    }
  }

  refreshConversations(conversations: readonly ConversationItem[]): void {
    if (conversations.length > 0) this.conversationsRefreshed.notify(conversations);
  }
}
