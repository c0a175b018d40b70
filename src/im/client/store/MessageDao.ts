import { CmdContent, type MessageContent, searchText } from '@/im/contents';
import { parseJsonMap } from '@/im/contents/json';
import { encodeMessagePayload } from '@/im/contents/payload';
import { MessageExtraDao } from './MessageExtraDao';
import { emptyMessage, readBody } from './messageFromServer';
import { ReactionDao } from './ReactionDao';
import {
  type ChannelKey,
  ChannelType,
  type ExtraChange,
  type MessageRecord,
  MessageStatus,
  MIN_SENDING_ORDER_SEQ,
  ORDER_SEQ_STEP,
} from './records';
import type { SqlHandle, SqlRow, SqlValue } from './SqlHandle';
import { extraColumns, IN_LIST, messageColumns } from './tables';

/**
 * Selects messages. For group messages, also selects the sender's name and picture: from the sender's row in
 * `channel` if possible, otherwise from the group's member list.
 */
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
/** Excludes deleted messages, commands and messages without a type, which chats don't show. */
const VISIBLE = `message.is_deleted = 0 AND message.type NOT IN (0, ${CmdContent.type})
  AND ifnull(message_extra.is_mutual_deleted, 0) = 0`;
const WITH_ID = `message.message_id ${IN_LIST}`;

export type SendResult = Pick<
  MessageRecord,
  'clientSeq' | 'clientMsgNo' | 'fromUid' | 'status' | 'messageId' | 'messageSeq' | 'orderSeq' | 'timestamp'
>;

interface ReceivedMessage {
  /** `accepted` means that the phone had marked the message as unsent, but the server has received it. */
  kind: 'new' | 'accepted' | 'duplicate';
  message: MessageRecord;
}

/**
 * Stores the messages of all chats. Deleted messages are only hidden: they stay in the table, so that
 * `History` doesn't fetch them again.
 */
export class MessageDao {
  readonly extras: MessageExtraDao;
  readonly reactions: ReactionDao;

  constructor(private readonly db: SqlHandle) {
    this.extras = new MessageExtraDao(db);
    this.reactions = new ReactionDao(db);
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

  /** Returns up to `limit` visible messages before or after `orderSeq`, starting with the nearest one. */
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
   * Returns the last message that has a sequence number from the server. The query skips messages that are
   * being sent, because there may be thousands of them after a long time offline.
   */
  newestNumbered({ channelId, channelType }: ChannelKey): MessageRecord | undefined {
    const where = `${IN_CHANNEL} AND message.order_seq < ${MIN_SENDING_ORDER_SEQ} AND ${VISIBLE} AND message.message_seq > 0
      ORDER BY message.order_seq DESC LIMIT 1`;
    return this.find(where, [channelId, channelType])[0];
  }

  /** Returns the messages that are being sent, oldest first. */
  sending(): MessageRecord[] {
    return this.find(
      `message.status = ${MessageStatus.sending} AND message.is_deleted = 0 ORDER BY client_seq`,
      [],
    );
  }

  refused({ channelId, channelType }: ChannelKey): MessageRecord[] {
    return this.find(
      `${IN_CHANNEL} AND message.status = ${MessageStatus.refusedByReceiver} AND message.is_deleted = 0`,
      [channelId, channelType],
    );
  }

  /** Returns messages that are being sent or can still be sent again, oldest first. */
  unsent(): MessageRecord[] {
    const { sending, failed, refusedByReceiver } = MessageStatus;
    return this.find(
      `message.message_id = '' AND message.status IN (${sending}, ${failed}, ${refusedByReceiver})
        AND message.is_deleted = 0 ORDER BY client_seq`,
      [],
    );
  }

  /**
   * Returns the position for a message without a sequence number, such as a failed message: after all other
   * messages, but before those that are being sent.
   */
  nextOrderSeq(channel: ChannelKey): number {
    return this.freeOrderSeqAfter(this.lastOrderSeqBelow(MIN_SENDING_ORDER_SEQ, channel));
  }

  /** Returns the position for a message that is being sent: the end of the chat. */
  nextSendingOrderSeq(channel: ChannelKey): number {
    const last = this.lastOrderSeqBelow(Number.MAX_SAFE_INTEGER, channel);
    return this.freeOrderSeqAfter(Math.max(last, MIN_SENDING_ORDER_SEQ));
  }

  private lastOrderSeqBelow(limit: number, { channelId, channelType }: ChannelKey): number {
    return this.db.queryNumber(
      `SELECT order_seq FROM message WHERE ${IN_CHANNEL} AND is_deleted = 0 AND order_seq < ?
        ORDER BY order_seq DESC LIMIT 1`,
      [channelId, channelType, limit],
    );
  }

  /**
   * Skips multiples of `ORDER_SEQ_STEP`, which are reserved for messages with a sequence number. If two
   * messages had the same position, a page that ends there would skip one of them.
   */
  private freeOrderSeqAfter(orderSeq: number): number {
    const next = orderSeq + 1;
    return next % ORDER_SEQ_STEP === 0 ? next + 1 : next;
  }

  newestRow(): number {
    return this.db.queryNumber('SELECT max(client_seq) FROM message');
  }

  maxSeq({ channelId, channelType }: ChannelKey): number {
    const sql = `SELECT max(message_seq) FROM message WHERE ${IN_CHANNEL}`;
    return this.db.queryNumber(sql, [channelId, channelType]);
  }

  /**
   * Stores a message. Returns its row id, or undefined if there is already a message with this `clientMsgNo`.
   */
  insert(message: MessageRecord): number | undefined {
    const { sql, args } = messageColumns.insertFilled(message);
    return this.db.insert(`INSERT ${sql} ON CONFLICT (client_msg_no) DO NOTHING`, args);
  }

  /** Stores a message from the server. If the same message arrives several times, it is stored once. */
  storeReceived(message: MessageRecord): ReceivedMessage {
    const clientSeq = this.insert(message);
    if (clientSeq !== undefined) return { kind: 'new', message: { ...message, clientSeq } };
    const stored = this.byClientMsgNo(message.clientMsgNo)!;
    const { messageId, messageSeq, orderSeq, clientMsgNo, fromUid, timestamp } = message;
    // Each client chooses the `clientMsgNo` of its messages, so messages of two users may have the same one.
    if (stored.fromUid !== fromUid)
      return this.storeReceived({ ...message, clientMsgNo: `${clientMsgNo}.${fromUid}` });
    if (stored.messageSeq === messageSeq) return { kind: 'duplicate', message: stored };
    if (stored.messageSeq === 0 && stored.status !== MessageStatus.sent) {
      // The server has received the message, but its ack was lost.
      const position = { messageId, messageSeq, orderSeq, timestamp };
      this.saveResult({ ...stored, ...position, status: MessageStatus.sent });
      // Read the message again, because its receiver may already have read it.
      return { kind: 'accepted', message: this.byClientMsgNo(clientMsgNo)! };
    }
    // The server has stored the message twice. Store the second one as deleted, so that `History` finds no
    // gap.
    this.insert({ ...message, clientMsgNo: `${clientMsgNo}.${messageSeq}`, isDeleted: true });
    return { kind: 'duplicate', message: stored };
  }

  /**
   * Stores whether a message was sent or has failed. If the message is already marked as sent, a failure
   * changes nothing, and the function returns false.
   */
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

  /** Hides a message that the user has deleted. Returns false if the message was already hidden. */
  hide(clientMsgNo: string): boolean {
    return this.hideAll('client_msg_no = ?', [clientMsgNo]);
  }

  /** Hides the channel's messages up to this sequence number. Unsent messages stay visible. */
  hideUpTo({ channelId, channelType }: ChannelKey, messageSeq: number): boolean {
    return this.hideAll(`${IN_CHANNEL} AND message_seq BETWEEN 1 AND ?`, [
      channelId,
      channelType,
      messageSeq,
    ]);
  }

  /** Hides the channel's messages up to this sequence number, and all unsent messages. */
  clear({ channelId, channelType }: ChannelKey, newestSeq: number): boolean {
    return this.hideAll(`${IN_CHANNEL} AND message_seq <= ?`, [channelId, channelType, newestSeq]);
  }

  restore(clientMsgNo: string): boolean {
    const sql = 'UPDATE message SET is_deleted = 0 WHERE is_deleted = 1 AND client_msg_no = ?';
    return this.db.run(sql, [clientMsgNo]) > 0;
  }

  /** Hides messages that were deleted for both users. */
  hideMutuallyDeleted(changes: readonly ExtraChange[]): void {
    const ids = changes.flatMap(({ messageId, isMutualDeleted }) => (isMutualDeleted ? messageId : []));
    if (ids.length > 0) this.hideAll(`message_id ${IN_LIST}`, [JSON.stringify(ids)]);
  }

  /** `condition` is the SQL of the WHERE clause. */
  private hideAll(condition: string, args: readonly SqlValue[]): boolean {
    return this.db.run(`UPDATE message SET is_deleted = 1 WHERE is_deleted = 0 AND ${condition}`, args) > 0;
  }

  /**
   * Returns messages with their reactions and quoted messages. `condition` is the SQL of the WHERE clause,
   * and can be followed by ORDER BY and LIMIT.
   */
  private find(condition: string, args: readonly SqlValue[]): MessageRecord[] {
    return this.withRelated(this.select(condition, args));
  }

  private select(condition: string, args: readonly SqlValue[]): MessageRecord[] {
    return this.db.all(`${SELECT} WHERE ${condition}`, args).map(readMessage);
  }

  /** Adds each message's reactions and the message that it quotes. */
  private withRelated(messages: MessageRecord[]): MessageRecord[] {
    const reactions = this.reactions.to(messages.map((message) => message.messageId).filter(Boolean));
    const quotedIds = messages.flatMap((message) => message.body.reply?.messageId || []);
    const quoted = quotedIds.length > 0 ? this.select(WITH_ID, [JSON.stringify(quotedIds)]) : [];
    return messages.map((message) => ({
      ...message,
      reactions: reactions.filter((reaction) => reaction.messageId === message.messageId),
      quoted: quoted.find((other) => isQuotedBy(other, message)),
    }));
  }
}

function readMessage(row: SqlRow): MessageRecord {
  const message = messageColumns.read(row);
  const extra = extraColumns.read(row, messageColumns.count);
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

/** A reply can only quote messages from its own chat. */
const isQuotedBy = (quoted: MessageRecord, { body, channelId, channelType }: MessageRecord) =>
  quoted.messageId === body.reply?.messageId &&
  quoted.channelId === channelId &&
  quoted.channelType === channelType;
