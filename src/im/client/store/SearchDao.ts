import { ACCENTED_LETTER, foldLetters } from '@/app/texts/foldLetters';
import type { ChannelDao } from './ChannelDao';
import { isSameChannel, type MessageSearchHit } from './records';
import type { SqlHandle } from './SqlHandle';
import { channelColumns } from './tables';

/** Searches the stored messages and the names of groups. */
export class SearchDao {
  constructor(
    private readonly db: SqlHandle,
    private readonly channels: ChannelDao,
  ) {}

  /**
   * Returns one hit for each chat: first the groups with a matching name, then the chats with matching
   * messages, newest first. Recalled messages aren't found.
   */
  find(keyword: string): MessageSearchHit[] {
    const pattern = `%${foldLetters(keyword).replace(/[\\%_]/g, '\\$&')}%`;
    const chats = this.findMessages(pattern);
    const groups = this.channels.groupsNamed(pattern).map((channel) => {
      const chat = chats.find((hit) => isSameChannel(hit.channel, channel));
      return chat ?? { channel, searchableWord: '', clientMsgNo: '' };
    });
    return [...new Set([...groups, ...chats])];
  }

  private findMessages(pattern: string): MessageSearchHit[] {
    // This LIKE pattern is a fast first filter. LIKE ignores case only for ASCII letters, so replace all
    // other letters with the SQL wildcard `_`. If the keyword has Latin letters, texts with accented letters
    // skip the filter, because LIKE doesn't find "café" with the keyword "cafe". Texts with links skip it,
    // because the markup of a link can interrupt a matching phrase.
    const asciiPattern = pattern.replace(/(?!\p{ASCII})\p{Cased}/gu, '_');
    // In SQLite, a query with max() takes its other columns from the row with the maximum.
    const rows = this.db.all(
      `SELECT ${channelColumns.list}, message.channel_id, message.channel_type,
          CASE count(*) WHEN 1 THEN message.searchable_word ELSE '' END, message.client_msg_no,
          max(message.timestamp) AS newest
        FROM message
        LEFT JOIN channel ON channel.channel_id = message.channel_id AND channel.channel_type = message.channel_type
        LEFT JOIN message_extra ON message_extra.message_id = message.message_id
        WHERE message.is_deleted = 0 AND ifnull(message_extra.revoke, 0) = 0
          AND (message.searchable_word LIKE ?1 ESCAPE '\\' OR message.searchable_word LIKE '%</uri>%'
            OR ?3 AND message.searchable_word GLOB '*${ACCENTED_LETTER}*')
          AND normalize_text(message.searchable_word) LIKE ?2 ESCAPE '\\'
        GROUP BY message.channel_id, message.channel_type ORDER BY newest DESC LIMIT 100`,
      [asciiPattern, pattern, /[a-z]/.test(pattern)],
    );
    return rows.map((row) => {
      const [channelId, channelType, searchableWord, clientMsgNo] = row.slice(-5);
      return {
        // A chat can have messages before its channel is stored, so take the channel's id and type from the
        // message.
        channel: {
          ...channelColumns.read(row),
          channelId: String(channelId),
          channelType: Number(channelType),
        },
        searchableWord: String(searchableWord),
        clientMsgNo: String(clientMsgNo),
      };
    });
  }
}
