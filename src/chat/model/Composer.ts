import { makeAutoObservable, runInAction, when } from 'mobx';
import { type TextKey, t } from '@/app/texts/texts';
import type { ChannelRecord, MessageRecord } from '@/im/client/store/records';
import { EmojiContent, isMediaContent, type MessageContent, TextContent } from '@/im/contents';
import { quotePreview } from '@/im/service/previews';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { showToast } from '@/ui_kit/feedback/overlay';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import type { Sticker } from '@/ui_kit/richtext/stickers';
import {
  type ChatFunction,
  type ChatInputTarget,
  type InputQuote,
  MAX_TEXT_LENGTH,
} from '../input/ChatInputTarget';
import { chatFunctions } from '../input/chatFunctions';
import { InputPanels } from '../input/InputPanels';
import { VoiceInput } from '../voice/VoiceInput';
import type { ChatContext } from './ChatContext';

/** What the user is writing in a chat, and its way out. */
export class Composer implements ChatInputTarget {
  readonly draft = new RichInputState(MAX_TEXT_LENGTH);
  readonly panels = new InputPanels(this.draft);
  readonly functions: readonly ChatFunction[];
  readonly voice?: VoiceInput;
  /** The message that the next text answers, as it is now. It may lie further back than what the chat shows. */
  private quotedMessage?: MessageRecord = undefined;
  private isDraftKnown = false;
  private savedDraft = '';
  private savedQuote?: string = undefined;
  /** Not in the field yet. */
  private olderDraft = '';
  /** No longer in the field, and not stored yet. */
  private leaving = '';
  private isClosed = false;

  constructor(
    private readonly context: ChatContext,
    private readonly options: {
      nameOf(message: MessageRecord): string;
      showMessage(clientMsgNo: string): void;
    },
  ) {
    this.functions = chatFunctions(context.services, this, context.kind.hasPartner);
    if (context.kind.hasPartner) this.voice = new VoiceInput(context.services, this);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Nobody answers what was taken back meanwhile. */
  get quoted(): MessageRecord | undefined {
    return this.quotedMessage?.extra.revoke ? undefined : this.quotedMessage;
  }

  get quote(): InputQuote | undefined {
    return this.quoted && { title: this.options.nameOf(this.quoted), line: quotePreview(this.quoted.body) };
  }

  get isPlain(): boolean {
    return !this.context.kind.hasPartner;
  }

  get hint(): TextKey {
    return this.context.kind.hint;
  }

  quoteMessage(message: MessageRecord): void {
    this.quotedMessage = message;
    this.draft.focus();
  }

  clearQuote(): void {
    this.quotedMessage = undefined;
  }

  /** A message has changed, or is gone. */
  onMessageChanged(clientMsgNo: string, message?: MessageRecord): void {
    if (this.quotedMessage?.clientMsgNo === clientMsgNo) this.quotedMessage = message;
  }

  showQuoted(): void {
    if (this.quoted) this.options.showMessage(this.quoted.clientMsgNo);
  }

  /** The field is free for the next text at once; one that couldn't be stored comes back into it. */
  async sendText(): Promise<void> {
    const { draft, quoted } = this;
    const { text } = draft;
    if (text.trim() === '') return;
    this.leaving = text;
    draft.reset();
    this.clearQuote();
    const content = TextContent.create({ text: text.trim() });
    const isStored = await this.sendContent(content, quoted);
    this.leaving = '';
    if (isStored) void this.saveDraft();
    else this.takeBack(text, quoted);
  }

  async sendSticker({ id, name }: Sticker): Promise<void> {
    await this.sendContent(EmojiContent.create({ index: id, data: name }));
  }

  /** False when nothing was sent; the user has been told why. */
  async sendContent(content: MessageContent, quoted?: MessageRecord): Promise<boolean> {
    const { services, im, channel } = this.context;
    let hasStore = false;
    try {
      if (!(await this.mayWrite())) return false;
      hasStore = await im.untilStoreOpen();
      const message = quoted ? { ...content, reply: replyTo(quoted) } : content;
      await im.messages.sendMessage(message, channel, content.type === TextContent.type);
      return true;
    } catch (error) {
      const { analytics, currentUser, reportError } = services;
      reportError(error);
      analytics.reportAnalyticsEvent('msg_fail_send', { error_info: `${currentUser.userId}:${error}` });
      // A file that didn't get through leaves its message marked as failed. What the phone couldn't store would be gone
      // without a word.
      if (!isMediaContent(content) || !hasStore) showToast(t('errorOccurred'));
      return false;
    }
  }

  /** Somebody who was banned from chats is told until when; on a phone that the account has left, it asks first. */
  async mayWrite(): Promise<boolean> {
    const { kind, services, im } = this.context;
    if (!(await im.askToReturn())) return false;
    if (!kind.checksBan) return true;
    const ban = await services.bans.checkImBan();
    if (ban.isBan) void showBanNotice(ban);
    return !ban.isBan;
  }

  /** It goes before what was typed while the phone looked for it. */
  async restoreDraft(channel: ChannelRecord | undefined): Promise<void> {
    if (this.isDraftKnown) return;
    this.isDraftKnown = true;
    const { draftText: text, draftQuote: quote } = channel?.extra ?? {};
    if (typeof text === 'string') {
      this.savedDraft = text;
      this.olderDraft = text;
      if (typeof quote === 'string') await this.restoreQuote(quote);
      // An input method would lose the word on which it works.
      await when(() => !this.draft.composing);
      this.olderDraft = '';
      this.draft.reset(text + this.draft.text);
    }
    await this.saveDraft();
  }

  async saveDraft(): Promise<void> {
    const { im, channel } = this.context;
    if (!im.isStoreOpen()) return;
    // Whoever types and leaves before the phone has told him of an older draft loses neither.
    if (!this.isDraftKnown) void this.restoreDraft(await im.channels.getChannel(channel));
    const written = this.olderDraft + this.leaving + this.draft.text;
    // Keyboards put spaces behind words: one that is left alone can't be sent, and would hide what was said last.
    const text = written.trim() && written;
    // What an older one answers may still be looked for.
    const quoted = this.quotedMessage?.clientMsgNo ?? (this.olderDraft ? this.savedQuote : undefined);
    const quote = text === '' ? undefined : quoted;
    if (text === this.savedDraft && quote === this.savedQuote) return;
    this.savedDraft = text;
    this.savedQuote = quote;
    // Only a known channel keeps it. Both are asked at once: a chat that opens now reads what comes of them.
    const known = im.channels.saveChannel(channel);
    await im.channels.updateChannelExtra(channel, { draftText: text || null, draftQuote: quote ?? null });
    await known;
  }

  close(): void {
    this.isClosed = true;
    void this.voice?.interrupt();
    void this.saveDraft();
    this.panels.close();
  }

  private async restoreQuote(clientMsgNo: string): Promise<void> {
    this.savedQuote = clientMsgNo;
    const quoted = await this.context.im.messages.getWithClientMsgNo(clientMsgNo);
    runInAction(() => {
      if (!quoted?.isDeleted) this.quotedMessage ??= quoted;
    });
  }

  private takeBack(text: string, quoted?: MessageRecord): void {
    this.draft.reset(text + this.draft.text);
    this.quotedMessage ??= quoted;
    if (this.isClosed) void this.saveDraft();
  }
}

function replyTo({ messageId, messageSeq, fromUid, body }: MessageRecord) {
  return { rootMid: '', messageId, messageSeq, fromUid, fromName: '', payload: body };
}
