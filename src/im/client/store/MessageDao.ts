import { type MessageContent, searchText } from '@/im/contents';
import { parseJsonMap } from '@/im/contents/json';
import { encodeMessagePayload } from '@/im/contents/payload';
import { emptyMessage, readBody } from './incoming';
import {
  type ChannelKey,
  ChannelType,
  type ExtraChange,
  type MessageExtraRecord,
  type MessageRecord,
  MessageStatus,
  type ReactionRecord,
  WAITING,
} from './records';
import type { SqlHandle, SqlRow, SqlValue } from './SqlHandle';
import { extraColumns, messageColumns, reactionColumns } from './tables';

/** In a group, what the user knows of the sender goes before what the group says. */
const SELECT = `SELECT ${messageColumns.list},${extraColumns.list},
    coalesce(nullif(person.channel_name, ''), member.member_name, person.channel_name),
    coalesce(nullif(person.avatar, ''), member.member_avatar, '')
  FROM message
  LEFT JOIN message_extra ON message_extra.message_id = message.message_id
  LEFT JOIN channel person ON message.channel_type = ${ChannelType.group}
    AND person.channel_id = message.from_uid AND person.channel_type = ${ChannelType.person}
  LEFT JOIN channel_members member ON message.channel_type = ${ChannelType.group}
    AND member.channel_id = message.channel_id AND member.channel_type = message.channel_type
    AND member.member_uid = message.from_uid`;
const IN_CHANNEL = 'message.channel_id = ? AND message.channel_type = ?';
/** What a chat shows. Commands and messages without a type are none. */
const VISIBLE = `message.is_deleted = 0 AND message.type NOT IN (0, 99)
  AND ifnull(message_extra.is_mutual_deleted, 0) = 0`;
/** Takes a list as one argument, so that its length doesn't make another statement. */
const IN_LIST = 'IN (SELECT value FROM json_each(?))';
const WITH_ID = `message.message_id ${IN_LIST}`;

export type SendResult = Pick<
  MessageRecord,
  'clientSeq' | 'clientMsgNo' | 'fromUid' | 'status' | 'messageId' | 'messageSeq' | 'orderSeq' | 'timestamp'
>;

/** What became of a message that the server delivered, and the message as it is stored now. */
export interface Delivered {
  /** A copy was stored before, or is hidden beside the stored one. */
  kind: 'new' | 'accepted' | 'copy';
  message: MessageRecord;
}

export class MessageDao {
  constructor(private readonly db: SqlHandle) {}

  /** Messages with all that belongs to them. `where` continues the statement after WHERE. */
  find(where: string, args: readonly SqlValue[]): MessageRecord[] {
    return this.withCompanions(this.select(where, args));
  }

  byClientMsgNo(clientMsgNo: string): MessageRecord | undefined {
    return this.find('message.client_msg_no = ?', [clientMsgNo])[0];
  }

  byClientMsgNos(numbers: readonly string[]): MessageRecord[] {
    return this.find(`message.client_msg_no ${IN_LIST}`, [JSON.stringify(numbers)]);
  }

  byMessageIds(ids: readonly string[]): MessageRecord[] {
    return this.find(WITH_ID, [JSON.stringify(ids)]);
  }

  /** Up to `limit` visible messages from an order number on, nearest first. */
  page(
    channel: ChannelKey,
    comparison: '<' | '<=' | '>' | '>=',
    orderSeq: number,
    limit: number,
  ): MessageRecord[] {
    const direction = comparison.startsWith('<') ? 'DESC' : 'ASC';
    return this.find(
      `${IN_CHANNEL} AND message.order_seq ${comparison} ? AND ${VISIBLE} ORDER BY message.order_seq ${direction} LIMIT ?`,
      [channel.channelId, channel.channelType, orderSeq, limit],
    );
  }

  newest(channel: ChannelKey): MessageRecord | undefined {
    return this.page(channel, '<=', Number.MAX_SAFE_INTEGER, 1)[0];
  }

  /**
   * The last that has a number. It isn't sought among those that wait: without a network they can be
   * thousands.
   */
  newestNumbered({ channelId, channelType }: ChannelKey): MessageRecord | undefined {
    const where = `${IN_CHANNEL} AND message.order_seq < ${WAITING} AND ${VISIBLE} AND message.message_seq > 0
      ORDER BY message.order_seq DESC LIMIT 1`;
    return this.find(where, [channelId, channelType])[0];
  }

  /** The user's own that nobody has answered yet, oldest first. */
  waiting(): MessageRecord[] {
    return this.find(
      `message.status = ${MessageStatus.sending} AND message.is_deleted = 0 ORDER BY client_seq`,
      [],
    );
  }

  /** The user's own that the other side, or a block between the two, didn't let through. */
  refused({ channelId, channelType }: ChannelKey): MessageRecord[] {
    return this.find(
      `${IN_CHANNEL} AND message.status = ${MessageStatus.refusedByReceiver} AND message.is_deleted = 0`,
      [channelId, channelType],
    );
  }

  /**
   * The user's own that have yet to leave, or can be sent again now or once nobody is blocked, oldest first.
   */
  unsent(): MessageRecord[] {
    const { sending, failed, refusedByReceiver } = MessageStatus;
    return this.find(
      `message.message_id = '' AND message.status IN (${sending}, ${failed}, ${refusedByReceiver})
        AND message.is_deleted = 0 ORDER BY client_seq`,
      [],
    );
  }

  /**
   * The place of a message without a number from the server: after all that have one, and after all others
   * when it is being sent. Whole thousands are left to those that have one: two messages at one place, and a
   * page that ends there would lose the second.
   */
  nextOrderSeq({ channelId, channelType }: ChannelKey, isWaiting = false): number {
    const sql = `SELECT order_seq FROM message WHERE ${IN_CHANNEL} AND is_deleted = 0 AND order_seq < ?
      ORDER BY order_seq DESC LIMIT 1`;
    const [first, end] = isWaiting ? [WAITING, Number.MAX_SAFE_INTEGER] : [0, WAITING];
    const next = Math.max(this.number(sql, [channelId, channelType, end]), first) + 1;
    return next % 1000 === 0 ? next + 1 : next;
  }

  newestRow(): number {
    return this.number('SELECT max(client_seq) FROM message', []);
  }

  /** Gives the row's number, or none when a message of this name is stored already. */
  insert(message: MessageRecord): number | undefined {
    const { sql, args } = messageColumns.insertFilled(message);
    return this.db.insert(`INSERT ${sql} ON CONFLICT (client_msg_no) DO NOTHING`, args);
  }

  /** Stores a message that the server delivered, once however often it comes. */
  deliver(message: MessageRecord): Delivered {
    const clientSeq = this.insert(message);
    if (clientSeq !== undefined) return { kind: 'new', message: { ...message, clientSeq } };
    const stored = this.byClientMsgNo(message.clientMsgNo)!;
    const { messageId, messageSeq, orderSeq, clientMsgNo, fromUid, timestamp } = message;
    // Senders make the numbers themselves: the same one from somebody else names another message.
    if (stored.fromUid !== fromUid)
      return this.deliver({ ...message, clientMsgNo: `${clientMsgNo}.${fromUid}` });
    if (stored.messageSeq === messageSeq) return { kind: 'copy', message: stored };
    if (stored.messageSeq === 0 && stored.status !== MessageStatus.sent) {
      // The server's answer got lost, not the message.
      const place = { messageId, messageSeq, orderSeq, timestamp };
      const accepted = { ...stored, ...place, status: MessageStatus.sent };
      this.saveResult(accepted);
      return { kind: 'accepted', message: accepted };
    }
    // Hidden, it still tells the history that this number of the channel is no gap.
    this.insert({ ...message, clientMsgNo: `${clientMsgNo}.${messageSeq}`, isDeleted: true });
    return { kind: 'copy', message: stored };
  }

  /** Notes how a sending ended. One that succeeded never turns into a failure. */
  saveResult(result: SendResult): boolean {
    const { clientSeq, clientMsgNo, fromUid, status } = result;
    const sql = `UPDATE message SET status = ?, message_id = ?, message_seq = ?, order_seq = ?, timestamp = ?
      WHERE client_seq = ? AND client_msg_no = ? AND from_uid = ? AND (status <> ${MessageStatus.sent} OR ? = status)`;
    const changes = [status, result.messageId, result.messageSeq, result.orderSeq, result.timestamp];
    return this.db.run(sql, [...changes, clientSeq, clientMsgNo, fromUid, status]) > 0;
  }

  saveContent(clientMsgNo: string, content: MessageContent): boolean {
    const sql = 'UPDATE message SET content = ?, searchable_word = ? WHERE client_msg_no = ?';
    return this.db.run(sql, [encodeMessagePayload(content), searchText(content), clientMsgNo]) > 0;
  }

  hide(where: string, args: readonly SqlValue[]): boolean {
    return this.db.run(`UPDATE message SET is_deleted = 1 WHERE is_deleted = 0 AND ${where}`, args) > 0;
  }

  /** What the server has given a number up to this one. */
  hideUpTo({ channelId, channelType }: ChannelKey, messageSeq: number): boolean {
    const where = `${IN_CHANNEL} AND message_seq BETWEEN 1 AND ?`;
    return messageSeq > 0 && this.hide(where, [channelId, channelType, messageSeq]);
  }

  restore(clientMsgNo: string): boolean {
    const sql = 'UPDATE message SET is_deleted = 0 WHERE is_deleted = 1 AND client_msg_no = ?';
    return this.db.run(sql, [clientMsgNo]) > 0;
  }

  /** Those that are gone for both sides. */
  hideMutuallyDeleted(changes: readonly ExtraChange[]): void {
    const ids = changes.flatMap(({ messageId, isMutualDeleted }) => (isMutualDeleted ? messageId : []));
    if (ids.length > 0) this.hide(`message_id ${IN_LIST}`, [JSON.stringify(ids)]);
  }

  saveExtras(changes: readonly ExtraChange[]): void {
    const stored = new Map(
      this.extras(changes.map((change) => change.messageId)).map((e) => [e.messageId, e]),
    );
    for (const change of changes) {
      const before = stored.get(change.messageId) ?? extraColumns.empty;
      // What was seen once stays seen: an older answer may still come.
      const extra = { ...before, ...change, revoker: change.revoker || before.revoker };
      this.db.run(`REPLACE ${extraColumns.insert}`, extraColumns.values(extra));
    }
  }

  /** Messages of the server's with all that the phone knows of their later life. */
  withExtras(messages: readonly MessageRecord[]): MessageRecord[] {
    const stored = new Map(
      this.extras(messages.map(({ messageId }) => messageId)).map((e) => [e.messageId, e]),
    );
    return messages.map((message) => ({ ...message, extra: stored.get(message.messageId) ?? message.extra }));
  }

  saveReactions(reactions: readonly ReactionRecord[]): void {
    for (const reaction of reactions) {
      this.db.run(`REPLACE ${reactionColumns.insert}`, reactionColumns.values(reaction));
    }
  }

  /** One number out of the message table. */
  number(sql: string, args: readonly SqlValue[]): number {
    return Number(this.db.all(sql, args)[0]?.[0]) || 0;
  }

  private select(where: string, args: readonly SqlValue[]): MessageRecord[] {
    return this.db.all(`${SELECT} WHERE ${where}`, args).map(readMessage);
  }

  /** The reactions to the messages, and the messages that they answer. */
  private withCompanions(messages: MessageRecord[]): MessageRecord[] {
    const reactions = this.reactions(messages.map((message) => message.messageId).filter(Boolean));
    const quotedIds = messages.flatMap((message) => message.body.reply?.messageId || []);
    const quoted = quotedIds.length > 0 ? this.select(WITH_ID, [JSON.stringify(quotedIds)]) : [];
    return messages.map((message) => ({
      ...message,
      reactions: reactions.filter((reaction) => reaction.messageId === message.messageId),
      quoted: quoted.find((other) => isAnsweredBy(other, message)),
    }));
  }

  private extras(messageIds: readonly string[]): MessageExtraRecord[] {
    if (messageIds.length === 0) return [];
    const sql = `SELECT ${extraColumns.list} FROM message_extra WHERE message_id ${IN_LIST}`;
    return this.db.all(sql, [JSON.stringify(messageIds)]).map((row) => extraColumns.read(row));
  }

  private reactions(messageIds: readonly string[]): ReactionRecord[] {
    if (messageIds.length === 0) return [];
    const sql = `SELECT ${reactionColumns.list} FROM message_reaction
      WHERE message_id ${IN_LIST} AND is_deleted = 0 ORDER BY created_at DESC`;
    return this.db.all(sql, [JSON.stringify(messageIds)]).map((row) => reactionColumns.read(row));
  }
}

function readMessage(row: SqlRow): MessageRecord {
  const message = messageColumns.read(row);
  const extra = extraColumns.read(row, messageColumns.names.length);
  const [memberName, memberAvatar] = row.slice(-2);
  return {
    ...emptyMessage,
    ...message,
    body: readBody(message.type, parseJsonMap(message.content) ?? {}),
    extra,
    ...(memberName !== null && {
      member: {
        memberUid: message.fromUid,
        memberName: String(memberName),
        memberAvatar: String(memberAvatar),
      },
    }),
  };
}

/** A quote leads to no other chat. */
const isAnsweredBy = (quoted: MessageRecord, { body, channelId, channelType }: MessageRecord) =>
  quoted.messageId === body.reply?.messageId &&
  quoted.channelId === channelId &&
  quoted.channelType === channelType;
