import {
  type ChangeEvent,
  type ClipboardEvent,
  type CompositionEvent,
  type InputEvent,
  useState,
} from 'react';
import { t } from '@/app/texts/texts';
import { showToast } from '../feedback/overlay';
import { truncateText } from '../text/truncateText';

export type LimitedText = {
  value: string;
  onChange: (value: string) => void;
} & (LengthLimit | CharacterLimit);

interface LengthLimit {
  /** Counted in UTF-16 code units, like the `length` of a string. */
  maxLength?: number;
  format?: undefined;
}

interface CharacterLimit {
  /** Removes the characters that aren't allowed. */
  format: (text: string) => string;
  maxLength?: undefined;
}

type TextElement = HTMLInputElement | HTMLTextAreaElement;

/** Returns the props for an `input` or `textarea` that accepts only text within its limits. */
export function useLimitedText({ value, onChange, maxLength, format }: LimitedText) {
  const limit = format ? limitCharacters(format) : limitLength(maxLength);
  // While an input method composes a word, the field shows the whole word, but `onChange` receives only the
  // text within the limits.
  const [composedText, setComposedText] = useState<string>();
  // If `value` was changed from outside in the meantime, for example cleared, show `value` instead.
  const isComposed = composedText !== undefined && limit.fitComposed(composedText) === value;

  const setValue = (text: string) => {
    // The text may be unchanged, for example if a tap elsewhere ended the composition of a word.
    if (text !== value) onChange(text);
  };
  const updateComposition = (text: string) => {
    setComposedText(text);
    setValue(limit.fitComposed(text));
  };
  const finishChange = (text: string) => {
    setComposedText(undefined);
    setValue(limit.fitFinished(text));
  };
  return {
    value: isComposed ? composedText : value,
    maxLength,
    onBeforeInput(event: InputEvent<TextElement>) {
      const fitting = limit.fitTyped(event.data, event.currentTarget);
      if (fitting === event.data) return;
      event.preventDefault();
      // This function is deprecated, but there is no other way to insert text that the user can undo.
      if (fitting !== '') document.execCommand('insertText', false, fitting);
    },
    onPaste({ clipboardData, currentTarget }: ClipboardEvent<TextElement>) {
      const { length } = clipboardData.getData('text/plain');
      // Without this message, the user might send the text without noticing that its end is missing.
      if (maxLength !== undefined && length > remainingLength(currentTarget, maxLength))
        showToast(t('textTooLong', { x: maxLength }));
    },
    onChange({ target, nativeEvent }: ChangeEvent<TextElement>) {
      const { isComposing } = nativeEvent as globalThis.InputEvent;
      if (isComposing) updateComposition(target.value);
      else finishChange(target.value);
    },
    onCompositionEnd({ currentTarget }: CompositionEvent<TextElement>) {
      finishChange(currentTarget.value);
    },
  };
}

/** Each function returns the part of the text that the field accepts. */
interface Limit {
  /** Called with the text that the user is about to insert. */
  fitTyped(typed: string, element: TextElement): string;
  /** Called with the field's whole text while an input method is composing a word. */
  fitComposed(text: string): string;
  /** Called with the field's whole text once a change is complete. */
  fitFinished(text: string): string;
}

const limitLength = (maxLength = Number.POSITIVE_INFINITY): Limit => ({
  // Truncate the text here, because the browser could cut an emoji in two.
  fitTyped: (typed, element) => truncateText(typed, remainingLength(element, maxLength)),
  fitComposed: (text) => truncateText(text, maxLength),
  // The element's `maxLength` has already limited the text.
  fitFinished: (text) => text,
});

const limitCharacters = (format: (text: string) => string): Limit => ({
  // Don't even insert a character that `format` would remove, because removing it would move the caret.
  fitTyped: (typed, element) => (isRemoved(typed, element, format) ? '' : typed),
  fitComposed: format,
  fitFinished: format,
});

/** Returns how much text can be inserted in place of the selected text. */
const remainingLength = ({ value, selectionStart, selectionEnd }: TextElement, maxLength: number) =>
  maxLength - value.length + ((selectionEnd ?? 0) - (selectionStart ?? 0));

/** Whether `format` would remove a typed character. */
function isRemoved(typed: string, element: TextElement, format: (text: string) => string): boolean {
  const { value, selectionStart, selectionEnd } = element;
  const before = value.slice(0, selectionStart ?? 0);
  const after = value.slice(selectionEnd ?? 0);
  // Format both texts before comparing their lengths, because the existing text can contain disallowed
  // characters too, such as spaces in a nickname from another platform.
  return typed.length === 1 && format(before + typed + after).length <= format(before + after).length;
}
