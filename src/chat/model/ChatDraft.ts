import { makeAutoObservable, reaction, runInAction, when } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { ChannelRecord, MessageRecord } from '@/im/client/store/records';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { MAX_TEXT_LENGTH } from '../input/ChatInputTarget';
import type { ChatContext } from './ChatContext';

/** In ms: an app that is ended while somebody writes loses no more than that. */
const AUTOSAVE_DELAY_MS = 1000;

interface DraftPart {
  text: string;
  quoted?: MessageRecord;
}

/** What somebody is writing in a chat, the message that it answers, and what the phone keeps of both. */
export class ChatDraft {
  readonly field = new RichInputState(MAX_TEXT_LENGTH);
  /** As it is now. It may lie further back than what the chat shows. */
  quoted?: MessageRecord = undefined;
  private saved: { text: string; quotedClientMsgNo?: string } = { text: '' };
  private isRestored = false;
  /** From an earlier visit, and not in the field yet. */
  private olderText = '';
  /** Have left the field, and wait until they can be stored. */
  private queued: readonly DraftPart[] = [];

  constructor(private readonly context: ChatContext) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Nothing but spaces. */
  get isBlank(): boolean {
    return this.field.text.trim() === '';
  }

  get hasQueued(): boolean {
    return this.queued.length > 0;
  }

  /** A phone may end an app that was left, without a word. */
  ready(): Disposer[] {
    return [
      this.context.services.device.lifecycle.listen(() => void this.save()),
      reaction(() => this.field.text, this.save, { delay: AUTOSAVE_DELAY_MS }),
    ];
  }

  /** It goes before what was typed while the phone looked for it. */
  async restore(channel: ChannelRecord | undefined): Promise<void> {
    if (this.isRestored) return;
    this.isRestored = true;
    const { draftText: text, draftQuote: quotedClientMsgNo } = channel?.extra ?? {};
    if (typeof text === 'string') {
      this.olderText = text;
      this.saved = typeof quotedClientMsgNo === 'string' ? { text, quotedClientMsgNo } : { text };
      if (this.saved.quotedClientMsgNo) await this.findQuoted(this.saved.quotedClientMsgNo);
      // An input method would lose the word on which it works.
      await when(() => !this.field.composing);
      this.olderText = '';
      this.field.reset(text + this.field.text);
    }
    await this.save();
  }

  async save(): Promise<void> {
    const { im, channel } = this.context;
    if (!im.isStoreOpen()) return;
    // Whoever types and leaves before the phone has told him of an older text loses neither.
    if (!this.isRestored) void this.restore(await im.channels.getChannel(channel));
    const { text: unsentText, quoted } = this.unsent;
    const written = this.olderText + unsentText;
    // Keyboards put spaces behind words: one that is left alone can't be sent, and would hide what was said last.
    const text = written.trim() && written;
    // What an older one answers may still be looked for.
    const found = quoted?.clientMsgNo ?? (this.olderText ? this.saved.quotedClientMsgNo : undefined);
    const quotedClientMsgNo = text === '' ? undefined : found;
    if (text === this.saved.text && quotedClientMsgNo === this.saved.quotedClientMsgNo) return;
    this.saved = { text, quotedClientMsgNo };
    // Only a known channel keeps it. Both are asked at once: a chat that opens now reads what comes of them.
    const known = im.channels.saveChannel(channel);
    await im.channels.updateChannelExtra(channel, {
      draftText: text || null,
      draftQuote: quotedClientMsgNo ?? null,
    });
    await known;
  }

  /** The field is free for the next text at once. */
  queueForSending(): void {
    // A second tap finds nothing to send any more.
    if (this.isBlank) return;
    this.queued = [...this.queued, { text: this.field.text, quoted: this.quoted }];
    this.field.reset();
    this.quoted = undefined;
  }

  /** The first that has left; one that couldn't be stored stands there again. */
  async storeNext(store: (text: string, quoted?: MessageRecord) => Promise<boolean>): Promise<boolean> {
    const [next, ...others] = this.queued;
    this.queued = others;
    const isStored = await store(next!.text.trim(), next!.quoted);
    if (!isStored) runInAction(() => (this.queued = [next!, ...this.queued]));
    void this.save();
    return isStored;
  }

  /** What can't go is in the field again, before what was written since. */
  restoreToInput(): void {
    const { text, quoted } = this.unsent;
    this.queued = [];
    this.field.reset(text);
    this.quoted = quoted;
    void this.save();
  }

  /** All that isn't stored as a message, in the order in which it was written. */
  private get unsent(): DraftPart {
    const { text } = this.field;
    const parts = [...this.queued, { text, quoted: this.quoted }];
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
