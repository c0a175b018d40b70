import { makeAutoObservable, reaction, runInAction, when } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { ChannelRecord, MessageRecord } from '@/im/client/store/records';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { MAX_TEXT_LENGTH } from '../input/ChatInputTarget';
import type { ChatContext } from './ChatContext';

/** In ms: an app that is ended while somebody writes loses no more than that. */
const KEEP_DELAY = 1000;

interface Written {
  text: string;
  answered?: MessageRecord;
}

/** What somebody is writing in a chat, the message that it answers, and what the phone keeps of both. */
export class UnsentText {
  readonly field = new RichInputState(MAX_TEXT_LENGTH);
  /** As it is now. It may lie further back than what the chat shows. */
  answered?: MessageRecord = undefined;
  private kept: { text: string; answered?: string } = { text: '' };
  private isRestored = false;
  /** From an earlier visit, and not in the field yet. */
  private older = '';
  /** Have left the field, and wait until they can be stored. */
  private leaving: readonly Written[] = [];

  constructor(private readonly context: ChatContext) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Nothing but spaces. */
  get isBlank(): boolean {
    return this.field.text.trim() === '';
  }

  get isLeaving(): boolean {
    return this.leaving.length > 0;
  }

  /** A phone may end an app that was left, without a word. */
  ready(): Disposer[] {
    return [
      this.context.services.device.lifecycle.listen(() => void this.save()),
      reaction(() => this.field.text, this.save, { delay: KEEP_DELAY }),
    ];
  }

  /** It goes before what was typed while the phone looked for it. */
  async restore(channel: ChannelRecord | undefined): Promise<void> {
    if (this.isRestored) return;
    this.isRestored = true;
    const { draftText: text, draftQuote: answered } = channel?.extra ?? {};
    if (typeof text === 'string') {
      this.older = text;
      this.kept = typeof answered === 'string' ? { text, answered } : { text };
      if (this.kept.answered) await this.findAnswered(this.kept.answered);
      // An input method would lose the word on which it works.
      await when(() => !this.field.composing);
      this.older = '';
      this.field.reset(text + this.field.text);
    }
    await this.save();
  }

  async save(): Promise<void> {
    const { im, channel } = this.context;
    if (!im.isStoreOpen()) return;
    // Whoever types and leaves before the phone has told him of an older text loses neither.
    if (!this.isRestored) void this.restore(await im.channels.getChannel(channel));
    const { text: unsent, answered: quoted } = this.whole;
    const written = this.older + unsent;
    // Keyboards put spaces behind words: one that is left alone can't be sent, and would hide what was said last.
    const text = written.trim() && written;
    // What an older one answers may still be looked for.
    const found = quoted?.clientMsgNo ?? (this.older ? this.kept.answered : undefined);
    const answered = text === '' ? undefined : found;
    if (text === this.kept.text && answered === this.kept.answered) return;
    this.kept = { text, answered };
    // Only a known channel keeps it. Both are asked at once: a chat that opens now reads what comes of them.
    const known = im.channels.saveChannel(channel);
    await im.channels.updateChannelExtra(channel, { draftText: text || null, draftQuote: answered ?? null });
    await known;
  }

  /** The field is free for the next text at once. */
  leave(): void {
    // A second tap finds nothing to send any more.
    if (this.isBlank) return;
    this.leaving = [...this.leaving, { text: this.field.text, answered: this.answered }];
    this.field.reset();
    this.answered = undefined;
  }

  /** The first that has left; one that couldn't be stored stands there again. */
  async storeNext(store: (text: string, answered?: MessageRecord) => Promise<boolean>): Promise<boolean> {
    const [next, ...others] = this.leaving;
    this.leaving = others;
    const isStored = await store(next!.text.trim(), next!.answered);
    if (!isStored) runInAction(() => (this.leaving = [next!, ...this.leaving]));
    void this.save();
    return isStored;
  }

  /** What can't go is in the field again, before what was written since. */
  comeBack(): void {
    const { text, answered } = this.whole;
    this.leaving = [];
    this.field.reset(text);
    this.answered = answered;
    void this.save();
  }

  /** All that isn't stored as a message, in the order in which it was written. */
  private get whole(): Written {
    const { text } = this.field;
    const parts = [...this.leaving, { text, answered: this.answered }];
    return {
      text: parts.flatMap((part) => part.text || []).join('\n'),
      answered: parts.find((part) => part.answered)?.answered,
    };
  }

  private async findAnswered(clientMsgNo: string): Promise<void> {
    const message = await this.context.im.messages.getWithClientMsgNo(clientMsgNo);
    runInAction(() => {
      if (!message?.isDeleted) this.answered ??= message;
    });
  }
}
