import { makeAutoObservable, reaction, runInAction, when } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { ChannelRecord, MessageRecord } from '@/im/client/store/records';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { isBlank } from '@/ui_kit/text/isBlank';
import { MAX_TEXT_LENGTH } from '../input/ChatInputTarget';
import type { ChatContext } from './ChatContext';
import { DraftStorage, type StoredDraft } from './DraftStorage';

/** While the user types, the draft is saved at this interval. */
const AUTOSAVE_DELAY_MS = 1000;

interface UnsentText {
  text: string;
  /** The message to which the user is replying. */
  quoted?: MessageRecord;
}

/**
 * The text that the user is writing in a chat, and the message that it replies to. The draft is stored on the
 * phone, and restored when the chat opens again.
 *
 * The draft consists of up to three parts, in this order: `restoring`, `queue` and the content of `input`.
 */
export class ChatDraft {
  readonly input = new RichInputState(MAX_TEXT_LENGTH);
  /** The message to which the user is replying. It may be older than all loaded messages. */
  quoted?: MessageRecord = undefined;
  /** Text messages that wait until the app has checked whether the user can send messages. */
  private queue: readonly UnsentText[] = [];
  /** Set while the stored draft hasn't been added to the input yet. */
  private restoring?: StoredDraft = undefined;
  private readonly storage: DraftStorage;

  constructor(private readonly context: ChatContext) {
    this.storage = new DraftStorage(context);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /**
   * Saves the draft while the user types, and when the app is hidden, because phones may then close the app.
   */
  ready(): Disposer[] {
    return [
      this.context.services.device.lifecycle.listen(() => void this.save()),
      reaction(() => this.input.text, this.save, { delay: AUTOSAVE_DELAY_MS }),
    ];
  }

  /** Adds the stored draft to the input, before any text that the user has already typed. */
  restore(channel: ChannelRecord | undefined): void {
    if (this.storage.isLoaded) return;
    const draft = this.storage.load(channel);
    if (draft.text === '') void this.save();
    else void this.putBeforeInput(draft);
  }

  async save(): Promise<void> {
    const { im, channel } = this.context;
    // Restore the stored draft first, so that the new text is added to it instead of replacing it.
    if (!this.storage.isLoaded && im.isStoreOpen()) this.restore(await im.channels.getChannel(channel));
    await this.storage.save(this.current);
  }

  private async putBeforeInput(draft: StoredDraft): Promise<void> {
    this.restoring = draft;
    await this.restoreQuote(draft);
    // Wait until the user has finished composing a word. Changing the text earlier would interrupt the input
    // method.
    await when(() => !this.input.isComposing);
    this.restoring = undefined;
    this.input.reset(draft.text + this.input.text);
    await this.save();
  }

  /** Moves the text from the input to the queue, so that the user can already write the next message. */
  queueText(): void {
    // If the user double-taps the send button, the input is already empty the second time.
    if (isBlank(this.input.text)) return;
    this.queue = [...this.queue, this.inputContent];
    this.input.reset();
    this.quoted = undefined;
  }

  /** Sends the queued text messages in order. Those that can't be sent return to the input. */
  async sendQueue(send: (text: string, quoted?: MessageRecord) => Promise<boolean>): Promise<void> {
    const texts = this.takeQueue();
    const areSent = await Promise.all(texts.map(({ text, quoted }) => send(text.trim(), quoted)));
    this.returnToInput(texts.filter((_, index) => !areSent[index]));
  }

  returnQueueToInput(): void {
    this.returnToInput(this.takeQueue());
  }

  private takeQueue(): readonly UnsentText[] {
    const texts = this.queue;
    this.queue = [];
    return texts;
  }

  /** Puts unsent texts back into the input, before any text that the user has typed in the meantime. */
  private returnToInput(texts: readonly UnsentText[]): void {
    if (texts.length > 0) {
      const { text, quoted } = join([...texts, this.inputContent]);
      this.input.reset(text);
      this.quoted = quoted;
    }
    void this.save();
  }

  private get inputContent(): UnsentText {
    return { text: this.input.text, quoted: this.quoted };
  }

  /**
   * The current draft. It includes an earlier draft that the input doesn't show yet, and text that isn't sent
   * yet.
   */
  private get current(): StoredDraft {
    const { restoring, queue, inputContent } = this;
    const isClosed = this.context.signal.aborted;
    // The queued messages of a closed chat are still sent, so they must not appear in its next draft.
    const unsent = isClosed ? inputContent : join([...queue, inputContent]);
    const text = (restoring?.text ?? '') + unsent.text;
    // Drop drafts that contain only spaces. The chat list would show them instead of the newest message.
    if (isBlank(text)) return { text: '' };
    return { text, quotedClientMsgNo: unsent.quoted?.clientMsgNo ?? restoring?.quotedClientMsgNo };
  }

  private async restoreQuote({ quotedClientMsgNo }: StoredDraft): Promise<void> {
    if (!quotedClientMsgNo) return;
    const message = await this.context.im.messages.getWithClientMsgNo(quotedClientMsgNo);
    if (!message || message.isDeleted || message.extra.revoke) return;
    runInAction(() => {
      this.quoted ??= message;
    });
  }
}

/** Joins the messages, each on its own line. The result replies to the first quoted message. */
function join(texts: readonly UnsentText[]): UnsentText {
  return {
    text: texts
      .map(({ text }) => text)
      .filter((text) => text !== '')
      .join('\n'),
    quoted: texts.find(({ quoted }) => quoted)?.quoted,
  };
}
