import type { Log } from '../ports';
import type { Arrivals } from '../store/Inbox';
import type { ChannelKey, ChannelRecord, ConversationItem, MessageRecord } from '../store/records';
import { Listeners } from './Listeners';
import { type CmdRecord, readCommand } from './readCommand';

export type ArrivalKind =
  /** New messages that the user should be notified about. */
  | 'live'
  /**
   * New messages that arrive before the first sync on this phone. The user is notified only after the sync,
   * because the app doesn't know yet which chats are muted.
   */
  | 'early'
  /** Many messages that were sent while the phone was offline. */
  | 'catchUp'
  /** Old messages: from the first sync on this phone, or restored after the server refused to delete them. */
  | 'history';

/** The events of the IM client. Each event contains the changed records, which are already stored. */
export class ImEvents {
  /** A message has changed: it was sent, has failed, or was read, recalled or edited. */
  readonly messageRefreshed: Listeners<[MessageRecord]>;
  /** New messages, oldest first. */
  readonly newMessages: Listeners<[messages: readonly MessageRecord[], kind: ArrivalKind]>;
  /** The server has accepted a message from the user. `messageRefreshed` is notified as well. */
  readonly messageAccepted: Listeners<[MessageRecord]>;
  /** The server has accepted a message that the user has deleted in the meantime. */
  readonly sentAfterDelete: Listeners<[MessageRecord]>;
  /** A message from the user was stored and is about to be sent. */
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

  /** Notifies the listeners of everything that a batch from the server has changed. */
  announce(arrivals: Arrivals, kind: ArrivalKind): void {
    for (const channel of arrivals.channels) this.channelRefreshed.notify(channel);
    for (const channel of arrivals.cleared) this.channelCleared.notify(channel);
    for (const message of arrivals.accepted) this.notifyAccepted(message);
    if (arrivals.messages.length > 0) this.newMessages.notify(arrivals.messages, kind);
    this.refreshConversations(arrivals.conversations);
    for (const { message, newestRow } of arrivals.commands) {
      const command = readCommand(message, newestRow);
      if (command) this.command.notify(command);
    }
  }

  notifyAccepted(message: MessageRecord): void {
    if (message.isDeleted) {
      this.sentAfterDelete.notify(message);
    } else {
      this.messageRefreshed.notify(message);
      this.messageAccepted.notify(message);
    }
  }

  refreshConversation(changed: ConversationItem | undefined): void {
    if (changed) this.refreshConversations([changed]);
  }

  refreshConversations(conversations: readonly ConversationItem[]): void {
    if (conversations.length > 0) this.conversationsRefreshed.notify(conversations);
  }
}
