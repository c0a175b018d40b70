import { makeAutoObservable } from 'mobx';
import { SingleFlight } from '@/app/SingleFlight';
import { type TextKey, t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import { EmojiContent, type MessageContent, TextContent } from '@/im/contents';
import { ensureChatAccess } from '@/im/service/ensureChatAccess';
import { quotePreview } from '@/im/service/previews';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { Sticker } from '@/ui_kit/richtext/stickers';
import type { ChatFunction, ChatInputTarget, InputQuote } from '../input/ChatInputTarget';
import { chatFunctions } from '../input/chatFunctions';
import { InputPanels } from '../input/InputPanels';
import type { MessageSender } from '../input/MessageSender';
import { VoiceInput } from '../voice/VoiceInput';
import type { ChatContext } from './ChatContext';
import { ChatDraft } from './ChatDraft';
import type { MessageAuthors } from './MessageAuthors';
import type { MessageScrolling } from './MessageScrolling';

/** The input bar of a chat: holds what the user is writing, and sends messages. */
export class Composer implements ChatInputTarget, MessageSender {
  readonly draft: ChatDraft;
  readonly panels: InputPanels;
  readonly functions: readonly ChatFunction[];
  readonly voice?: VoiceInput;
  /** Aborted when the user logs out. Unsent messages must not be sent from the next account. */
  private readonly session: AbortSignal;
  /**
   * Messages that are sent together, such as several photos, share one check. Otherwise, the user would see
   * the same dialog several times.
   */
  private readonly accessCheck = new SingleFlight(() => {
    const { kind, services, im } = this.context;
    return kind.checksBan ? ensureChatAccess(services) : im.offerToReclaimSession();
  });

  constructor(
    private readonly context: ChatContext,
    private readonly authors: MessageAuthors,
    private readonly scrolling: MessageScrolling,
  ) {
    const { services, kind, channel } = context;
    this.session = services.currentUser.session.signal;
    this.draft = new ChatDraft(context);
    this.panels = new InputPanels(this.input);
    this.functions = chatFunctions(services, this, kind.hasPartner);
    if (kind.hasPartner) {
      const storageKey = services.currentUser.unsentKey('voice', channel.channelId);
      this.voice = new VoiceInput(services, this, storageKey);
    }
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  close(): void {
    void this.voice?.interrupt();
    void this.draft.save();
    this.panels.close();
  }

  get input() {
    return this.draft.input;
  }

  get isPlain(): boolean {
    return !this.context.kind.hasPartner;
  }

  get hint(): TextKey {
    return this.context.kind.hint;
  }

  get quote(): InputQuote | undefined {
    const { quoted } = this.draft;
    return quoted && { title: this.authors.nameOf(quoted), line: quotePreview(quoted.body) };
  }

  quoteMessage(message: MessageRecord): void {
    this.draft.quoted = message;
    this.input.focus();
  }

  clearQuote(): void {
    this.draft.quoted = undefined;
  }

  showQuoted(): void {
    const { quoted } = this.draft;
    if (quoted) void this.scrolling.showMessage(quoted.clientMsgNo);
  }

  /** Removes the quote if its message was recalled or deleted. */
  onMessageGone(clientMsgNo: string): void {
    if (this.draft.quoted?.clientMsgNo === clientMsgNo) this.clearQuote();
  }

  /**
   * Sends the text even if the user leaves the chat immediately, or if the message database isn't open yet.
   */
  async sendText(): Promise<void> {
    const { draft, context } = this;
    draft.queueText();
    // Reopen the database if another window has closed it, because text messages can't be sent without it.
    void context.im.untilStoreOpen();
    const canSend = await this.ensureCanSend();
    if (this.session.aborted) return;
    if (canSend) await draft.sendQueue((text, quoted) => this.send(TextContent.create({ text }), quoted));
    else draft.returnQueueToInput();
  }

  async sendSticker({ id, name }: Sticker): Promise<void> {
    await this.sendContent(EmojiContent.create({ index: id, data: name }));
  }

  async sendContent(content: MessageContent): Promise<boolean> {
    const { im } = this.context;
    if (!(await this.ensureCanSend())) return false;
    // Don't wait if the database is already open. During the wait, a text that the user has written after
    // this message could be sent before it.
    const isStoreOpen = im.isStoreOpen() || (await im.untilStoreOpen());
    if (this.session.aborted) return false;
    if (isStoreOpen) return this.send(content);
    showToast(t('errorOccurred'));
    return false;
  }

  ensureCanSend(): Promise<boolean> {
    return this.accessCheck.run();
  }

  /** Resolves to true once the message is stored on the phone. The message is then sent in the background. */
  private async send(content: MessageContent, quoted?: MessageRecord): Promise<boolean> {
    const { im, channel } = this.context;
    const message = quoted ? { ...content, reply: replyTo(quoted) } : content;
    const wasDraft = content.type === TextContent.type;
    try {
      const { handedOff } = await im.messages.sendMessage(message, channel, wasDraft);
      handedOff.catch(this.reportFailure);
      return true;
    } catch (error) {
      this.reportFailure(error);
      showToast(t('errorOccurred'));
      return false;
    }
  }

  private reportFailure(error: unknown): void {
    const { analytics, currentUser, reportError } = this.context.services;
    reportError(error);
    analytics.reportAnalyticsEvent('msg_fail_send', { error_info: `${currentUser.userId}:${error}` });
  }
}

function replyTo({ messageId, messageSeq, fromUid, body }: MessageRecord) {
  return { rootMid: '', messageId, messageSeq, fromUid, fromName: '', payload: body };
}
