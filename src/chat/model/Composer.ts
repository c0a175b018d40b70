import { makeAutoObservable } from 'mobx';
import { SingleFlight } from '@/app/SingleFlight';
import { type TextKey, t } from '@/app/texts/texts';
import type { MessageRecord } from '@/im/client/store/records';
import { EmojiContent, type MessageContent, TextContent } from '@/im/contents';
import { ensureCanSend } from '@/im/service/ensureCanSend';
import { quotePreview } from '@/im/service/previews';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { Sticker } from '@/ui_kit/richtext/stickers';
import type { ChatFunction, ChatInputTarget, InputQuote, MessageSender } from '../input/ChatInputTarget';
import { chatFunctions } from '../input/chatFunctions';
import { InputPanels } from '../input/InputPanels';
import { VoiceInput } from '../voice/VoiceInput';
import type { ChatContext } from './ChatContext';
import { ChatDraft } from './ChatDraft';
import type { MessageAuthors } from './MessageAuthors';

/** Holds everything about the user's next message in a chat, and sends it. */
export class Composer implements ChatInputTarget, MessageSender {
  readonly chatDraft: ChatDraft;
  readonly panels: InputPanels;
  readonly functions: readonly ChatFunction[];
  readonly voice?: VoiceInput;
  private readonly checking = new SingleFlight(() => this.ensureCanSend());

  constructor(
    private readonly context: ChatContext,
    private readonly authors: MessageAuthors,
    private readonly showMessage: (clientMsgNo: string) => void,
  ) {
    const { services, kind, channel } = context;
    this.chatDraft = new ChatDraft(context);
    this.panels = new InputPanels(this.draft);
    this.functions = chatFunctions(services, this, kind.hasPartner);
    const voiceKey = services.currentUser.unsentKey('voice', channel.channelId);
    if (kind.hasPartner) this.voice = new VoiceInput(services, this, voiceKey);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get draft() {
    return this.chatDraft.field;
  }

  get quoted(): MessageRecord | undefined {
    return unlessRecalled(this.chatDraft.quoted);
  }

  get quote(): InputQuote | undefined {
    return this.quoted && { title: this.authors.nameOf(this.quoted), line: quotePreview(this.quoted.body) };
  }

  get isPlain(): boolean {
    return !this.context.kind.hasPartner;
  }

  get hint(): TextKey {
    return this.context.kind.hint;
  }

  quoteMessage(message: MessageRecord): void {
    this.chatDraft.quoted = message;
    this.draft.focus();
  }

  clearQuote(): void {
    this.chatDraft.quoted = undefined;
  }

  /** `message` is undefined if it was deleted. */
  onMessageChanged(clientMsgNo: string, message?: MessageRecord): void {
    if (this.chatDraft.quoted?.clientMsgNo === clientMsgNo) this.chatDraft.quoted = message;
  }

  showQuoted(): void {
    if (this.quoted) this.showMessage(this.quoted.clientMsgNo);
  }

  /**
   * Sends the text even if the user leaves the chat at once, or if the message database hasn't opened yet.
   */
  async sendText(): Promise<void> {
    const { chatDraft, context } = this;
    const { signal } = context.services.currentUser.session;
    chatDraft.queueForSending();
    const canSend = await this.checking.run();
    if (signal.aborted) return;
    if (!canSend) return chatDraft.restoreToInput();
    await chatDraft.sendQueued((text, quoted) =>
      this.store(TextContent.create({ text }), unlessRecalled(quoted)),
    );
  }

  async sendSticker({ id, name }: Sticker): Promise<void> {
    await this.sendContent(EmojiContent.create({ index: id, data: name }));
  }

  async sendContent(content: MessageContent): Promise<boolean> {
    return (await this.isReady()) && this.store(content);
  }

  ensureCanSend(): Promise<boolean> {
    const { kind, services, im } = this.context;
    return kind.checksBan ? ensureCanSend(services) : im.offerToReclaimSession();
  }

  /** Whether the user may write, and the message database is open. */
  private async isReady(): Promise<boolean> {
    if (!(await this.ensureCanSend())) return false;
    const hasStore = await this.context.im.untilStoreOpen();
    if (!hasStore) showToast(t('errorOccurred'));
    return hasStore;
  }

  private async store(content: MessageContent, quoted?: MessageRecord): Promise<boolean> {
    const { services, im, channel } = this.context;
    const report = (error: unknown) => {
      const { analytics, currentUser, reportError } = services;
      reportError(error);
      analytics.reportAnalyticsEvent('msg_fail_send', { error_info: `${currentUser.userId}:${error}` });
    };
    try {
      const message = quoted ? { ...content, reply: replyTo(quoted) } : content;
      const { handedOff } = await im.messages.sendMessage(
        message,
        channel,
        content.type === TextContent.type,
      );
      handedOff.catch(report);
      return true;
    } catch (error) {
      report(error);
      showToast(t('errorOccurred'));
      return false;
    }
  }

  close(): void {
    void this.voice?.interrupt();
    void this.chatDraft.save();
    this.panels.close();
  }
}

/** Recalled messages can't be quoted. */
const unlessRecalled = (message?: MessageRecord) => (message?.extra.revoke ? undefined : message);

function replyTo({ messageId, messageSeq, fromUid, body }: MessageRecord) {
  return { rootMid: '', messageId, messageSeq, fromUid, fromName: '', payload: body };
}
