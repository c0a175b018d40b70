import type { ChannelRecord } from '@/im/client/store/records';
import type { ChatContext } from './ChatContext';

export interface StoredDraft {
  text: string;
  /** The `clientMsgNo` of the message that the draft replies to. */
  quotedClientMsgNo?: string;
}

/** Stores the draft of a chat in the chat's record. */
export class DraftStorage {
  /** The draft that is currently in the database. Undefined until it is loaded. */
  private stored?: StoredDraft;

  constructor(private readonly context: ChatContext) {}

  get isLoaded(): boolean {
    return this.stored !== undefined;
  }

  load(channel: ChannelRecord | undefined): StoredDraft {
    this.stored = draftOf(channel);
    return this.stored;
  }

  /** Does nothing until the stored draft is loaded, because it would be lost. */
  async save({ text, quotedClientMsgNo }: StoredDraft): Promise<void> {
    const { im, channel } = this.context;
    if (!this.stored || !im.isStoreOpen()) return;
    if (text === this.stored.text && quotedClientMsgNo === this.stored.quotedClientMsgNo) return;
    this.stored = { text, quotedClientMsgNo };
    // `updateChannelExtra` changes only stored records, so create the record if it doesn't exist. Don't wait
    // for that before saving the draft, because a chat that opens now must read the new draft.
    await Promise.all([
      im.channels.saveChannel(channel),
      im.channels.updateChannelExtra(channel, {
        draftText: text || null,
        draftQuote: quotedClientMsgNo ?? null,
      }),
    ]);
  }
}

function draftOf(channel: ChannelRecord | undefined): StoredDraft {
  const { draftText: text, draftQuote } = channel?.extra ?? {};
  if (typeof text !== 'string') return { text: '' };
  return { text, quotedClientMsgNo: typeof draftQuote === 'string' ? draftQuote : undefined };
}
