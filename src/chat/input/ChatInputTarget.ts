import type { TextKey } from '@/app/texts/texts';
import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import type { Sticker } from '@/ui_kit/richtext/stickers';
import type { VoiceInput } from '../voice/VoiceInput';
import type { InputPanels } from './InputPanels';

/** What the input bar needs from a chat. */
export interface ChatInputTarget {
  /** Whether the input bar leaves out stickers and voice messages. */
  readonly isPlain: boolean;
  /** Placeholder of the text field. */
  readonly hint: TextKey;
  readonly input: RichInputState;
  /** The panels that replace the keyboard: one with emoji, and one with further functions. */
  readonly panels: InputPanels;
  /** The message that the user is replying to. */
  readonly quote?: InputQuote;
  clearQuote(): void;
  showQuoted?(): void;
  /** Sends the text with its quote. If that fails, the text and the quote return to the input bar. */
  sendText(): Promise<void>;
  sendSticker(sticker: Sticker): Promise<void>;
  /** Undefined in chats without voice messages. */
  readonly voice?: VoiceInput;
  /** Buttons for everything that isn't text, such as photos. */
  readonly functions: readonly ChatFunction[];
}

export interface InputQuote {
  /** The name of the sender. */
  title: string;
  /** The quoted message as one line of text. Sticker codes in the text are shown as images. */
  line: string;
}

/** A button in the input bar, or in the panel that "More" opens. */
export interface ChatFunction {
  place: 'bar' | 'panel';
  title: TextKey;
  icon: string;
  isNew?: boolean;
  /** Whether `run` accepts files that the user has pasted or dropped into the chat. */
  acceptsFiles?: boolean;
  run(files?: readonly File[]): Promise<void>;
}

export const MAX_TEXT_LENGTH = 1000;
