import { makeAutoObservable, reaction, runInAction, when } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { ChannelRecord, MessageRecord } from '@/im/client/store/records';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { isBlank } from '@/ui_kit/text/isBlank';
import { MAX_TEXT_LENGTH } from '../input/ChatInputTarget';
import type { ChatContext } from './ChatContext';

/** If the app is closed while the user is typing, only what they typed within this time is lost. */
const AUTOSAVE_DELAY_MS = 1000;

interface DraftPart {
  text: string;
  quoted?: MessageRecord;
}

/** The draft of a chat: its text, the message that it replies to, and the stored copy of both. */
export class ChatDraft {
  readonly field = new RichInputState(MAX_TEXT_LENGTH);
  /** The message that the text replies to. It may be older than all loaded messages. */
  quoted?: MessageRecord = undefined;
  private stored: { text: string; quotedClientMsgNo?: string } = { text: '' };
  private isRestored = false;
  /** The stored draft, until it has been put into the text field. */
  private restoredText = '';
  /** Texts that the user has sent, while the app checks whether they may write. */
  private queue: readonly DraftPart[] = [];

  constructor(private readonly context: ChatContext) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isBlank(): boolean {
    return isBlank(this.field.text);
  }

  /**
   * Saves the draft while the user types, and when the app is hidden: phones may then close it without
   * notice.
   */
  ready(): Disposer[] {
    return [
      this.context.services.device.lifecycle.listen(() => void this.save()),
      reaction(() => this.field.text, this.save, { delay: AUTOSAVE_DELAY_MS }),
    ];
  }

  /** Puts the stored draft before the text that the user has typed in the meantime. */
  async restore(channel: ChannelRecord | undefined): Promise<void> {
    if (this.isRestored) return;
    this.isRestored = true;
    const { draftText: text, draftQuote: quotedClientMsgNo } = channel?.extra ?? {};
    if (typeof text === 'string') {
      this.restoredText = text;
      this.stored = typeof quotedClientMsgNo === 'string' ? { text, quotedClientMsgNo } : { text };
      if (this.stored.quotedClientMsgNo) await this.findQuoted(this.stored.quotedClientMsgNo);
      // Changing the field would interrupt the input method in the middle of a word.
      await when(() => !this.field.isComposing);
      this.restoredText = '';
      this.field.reset(text + this.field.text);
    }
    await this.save();
  }

  async save(): Promise<void> {
    const { im, channel } = this.context;
    if (!im.isStoreOpen()) return;
    // The user may leave before the stored draft was read. Read it now, so that it isn't overwritten.
    if (!this.isRestored) void this.restore(await im.channels.getChannel(channel));
    // After the chat is closed, its queued texts are still sent.
    const { text: unsentText, quoted } = this.context.signal.aborted ? this.fieldContent : this.unsent;
    const written = this.restoredText + unsentText;
    // Keyboards add spaces after words. A draft of spaces would hide the last message in the chat list.
    const text = isBlank(written) ? '' : written;
    // The message that the stored draft replies to may still be loading.
    const found = quoted?.clientMsgNo ?? (this.restoredText ? this.stored.quotedClientMsgNo : undefined);
    const quotedClientMsgNo = text === '' ? undefined : found;
    if (text === this.stored.text && quotedClientMsgNo === this.stored.quotedClientMsgNo) return;
    this.stored = { text, quotedClientMsgNo };
    // A draft needs a stored channel. Both writes start at once, so that a chat that opens now reads their
    // result.
    const saved = im.channels.saveChannel(channel);
    await im.channels.updateChannelExtra(channel, {
      draftText: text || null,
      draftQuote: quotedClientMsgNo ?? null,
    });
    await saved;
  }

  /** Moves the text from the field to the queue, so that the user can write the next one. */
  queueForSending(): void {
    // On a double tap, the second one finds an empty field.
    if (this.isBlank) return;
    this.queue = [...this.queue, this.fieldContent];
    this.field.reset();
    this.quoted = undefined;
  }

  /** Sends all queued texts, in the order in which they were written. Those that fail return to the field. */
  async sendQueued(send: (text: string, quoted?: MessageRecord) => Promise<boolean>): Promise<void> {
    const parts = this.queue;
    this.queue = [];
    const areSent = await Promise.all(parts.map(({ text, quoted }) => send(text.trim(), quoted)));
    this.restoreToInput(parts.filter((_, index) => !areSent[index]));
    void this.save();
  }

  /** Moves texts back to the field, before the text that the user has typed since. */
  restoreToInput(parts = this.queue): void {
    if (parts.length === 0) return;
    this.queue = parts;
    const { text, quoted } = this.unsent;
    this.queue = [];
    this.field.reset(text);
    this.quoted = quoted;
    void this.save();
  }

  private get fieldContent(): DraftPart {
    return { text: this.field.text, quoted: this.quoted };
  }

  /** The queued texts and the field's text, in the order in which they were written. */
  private get unsent(): DraftPart {
    const parts = [...this.queue, this.fieldContent];
    return {
      text: parts.flatMap((part) => part.text || []).join('\n'),
      quoted: parts.find((part) => part.quoted)?.quoted,
    };
  }

  private async findQuoted(clientMsgNo: string): Promise<void> {
    const message = await this.context.im.messages.getWithClientMsgNo(clientMsgNo);
    runInAction(() => {
      if (!message?.isDeleted) this.quoted ??= message;
    });
  }
}
