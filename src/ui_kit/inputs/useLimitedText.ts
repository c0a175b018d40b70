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

export interface LimitedText {
  value: string;
  onChange: (value: string) => void;
  /** In UTF-16 units. */
  maxLength?: number;
  /** Removes characters that aren't allowed. Used instead of `maxLength`. */
  format?: (text: string) => string;
}

type TextElement = HTMLInputElement | HTMLTextAreaElement;

/** Returns the props for an `input` or `textarea` that accepts only text within its limits. */
export function useLimitedText(options: LimitedText) {
  const { value, onChange, maxLength = Number.POSITIVE_INFINITY, format } = options;
  const limit = format ?? ((text: string) => truncateText(text, maxLength));
  // While an input method composes a word, the element shows all of it. `onChange` gets only what fits.
  const [composedText, setComposedText] = useState<string>();
  const isComposed = composedText !== undefined && limit(composedText) === value;

  const remainingLength = ({ value, selectionStart, selectionEnd }: TextElement) =>
    maxLength - value.length + ((selectionEnd ?? 0) - (selectionStart ?? 0));
  const report = (text: string) => {
    // The text hasn't changed if a tap elsewhere has ended the composition.
    if (text !== value) onChange(text);
  };
  return {
    value: isComposed ? composedText : value,
    maxLength: options.maxLength,
    onBeforeInput(event: InputEvent<TextElement>) {
      const { data, currentTarget } = event;
      if (format) {
        if (isRejected(data, currentTarget, format)) event.preventDefault();
        return;
      }
      const fitting = truncateText(data, remainingLength(currentTarget));
      if (fitting === data) return;
      // The browser would truncate the text itself, but could cut an emoji in two.
      event.preventDefault();
      // This function is deprecated, but there is no other way to insert text that the user can undo.
      if (fitting !== '') document.execCommand('insertText', false, fitting);
    },
    onPaste({ clipboardData, currentTarget }: ClipboardEvent<TextElement>) {
      const { length } = clipboardData.getData('text/plain');
      // Without this message, the user might send the text without noticing that its end is missing.
      if (!format && length > remainingLength(currentTarget)) showToast(t('textTooLong', { x: maxLength }));
    },
    onChange({ target, nativeEvent }: ChangeEvent<TextElement>) {
      if ((nativeEvent as globalThis.InputEvent).isComposing) {
        setComposedText(target.value);
        report(limit(target.value));
      } else {
        setComposedText(undefined);
        // The element's `maxLength` has already limited the text.
        report(format ? format(target.value) : target.value);
      }
    },
    onCompositionEnd({ currentTarget }: CompositionEvent<TextElement>) {
      setComposedText(undefined);
      report(format ? format(currentTarget.value) : currentTarget.value);
    },
  };
}

/** Whether `format` would remove a typed character. If so, it isn't even inserted, and the caret stays. */
function isRejected(typed: string, element: TextElement, format: (text: string) => string): boolean {
  const { value, selectionStart, selectionEnd } = element;
  const before = value.slice(0, selectionStart ?? 0);
  const after = value.slice(selectionEnd ?? 0);
  // Compare lengths, because the rest of the text can also contain disallowed characters, such as spaces in a
  // nickname from another platform.
  return typed.length === 1 && format(before + typed + after).length <= format(before + after).length;
}
