import type { TextKey } from '@/app/texts/texts';
import type { MessageContent } from '@/im/contents';
import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import type { Sticker } from '@/ui_kit/richtext/stickers';
import type { VoiceInput } from '../voice/VoiceInput';
import type { InputPanels } from './InputPanels';

/** Where what somebody chooses or says goes. */
export interface MessageSender {
  /** For what takes long to choose or to say. False when the user may not write; he has been told why. */
  ensureCanSend(): Promise<boolean>;
  /** False when nothing was sent; the user has been told why. */
  sendContent(content: MessageContent): Promise<boolean>;
}

/** What the input bar needs of a chat. */
export interface ChatInputTarget {
  /** One row of text and a panel, without stickers and voices. */
  readonly isPlain: boolean;
  /** In the empty field. */
  readonly hint: TextKey;
  /** What is being typed. */
  readonly draft: RichInputState;
  /** The keyboard and the panels that take turns below the text; a tap on the messages closes them. */
  readonly panels: InputPanels;
  /** The message that the next text will answer. */
  readonly quote?: InputQuote;
  clearQuote(): void;
  /** Scrolls to the quoted message. */
  showQuoted?(): void;
  /** Sends the draft, with the quote. The text must not get lost if that fails. */
  sendText(): Promise<void>;
  sendSticker(sticker: Sticker): Promise<void>;
  /** Where voices can be sent. */
  readonly voice?: VoiceInput;
  /** What else can be sent: only what works in this chat. */
  readonly functions: readonly ChatFunction[];
}

export interface InputQuote {
  /** Who said it. */
  title: string;
  /** What was said, on one line, with its stickers' codes. */
  line: string;
}

/** A button of the bar, or a tile of the panel behind "More". */
export interface ChatFunction {
  place: 'bar' | 'panel';
  title: TextKey;
  icon: string;
  isNew?: boolean;
  /** The album takes files from elsewhere, too. */
  run(files?: readonly File[]): Promise<void>;
}

/** As long as a message's text can get. */
export const MAX_TEXT_LENGTH = 1000;
