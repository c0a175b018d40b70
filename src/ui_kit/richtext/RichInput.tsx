import { observer } from 'mobx-react-lite';
import { type HTMLAttributes, useEffect, useRef } from 'react';
import { isEnter } from '../inputs/isEnter';
import { bindField } from './bindField';
import styles from './RichInput.module.css';
import type { RichInputState } from './RichInputState';

interface RichInputProps {
  input: RichInputState;
  hint?: string;
  /** The accessible name. Defaults to `hint`. */
  label?: string;
  /** The field grows with its text up to `maxLines`, then it scrolls. */
  minLines?: number;
  maxLines?: number;
  /** The label of the Enter key on the phone's keyboard. */
  action?: HTMLAttributes<HTMLElement>['enterKeyHint'];
  /** Called on Enter. By default, Enter starts a new line. */
  onSubmit?: () => void;
  /** This class can set the CSS variable `--topic` to change the color of topics. */
  className?: string;
  testId?: string;
}

/**
 * A text field with mentions, topics and stickers. It is a contenteditable element, because a `<textarea>`
 * can't show pictures between the letters.
 */
export const RichInput = observer(function RichInput(props: RichInputProps) {
  const { input, hint, minLines = 1, maxLines = 5, className = '' } = props;
  const field = useRef<HTMLDivElement>(null);
  useEffect(() => bindField(field.current!, input), [input]);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a text area can't show stickers
    <div
      ref={field}
      role="textbox"
      tabIndex={0}
      contentEditable="plaintext-only"
      aria-multiline
      aria-label={props.label ?? hint}
      enterKeyHint={props.action}
      spellCheck={false}
      translate="no"
      className={`${styles.field} ${className}`}
      data-hint={input.text === '' ? hint : undefined}
      data-left-to-right={isLeftToRightAfterMention(input)}
      data-testid={props.testId}
      style={{ minHeight: `${minLines}lh`, maxHeight: `${maxLines}lh` }}
      onKeyDown={(event) => {
        if (!isEnter(event) || event.shiftKey || !props.onSubmit) return;
        event.preventDefault();
        input.endComposing();
        props.onSubmit();
      }}
    />
  );
});

const STARTS_WITH_ARABIC = /^\P{L}*\p{Script=Arabic}/u;

/** Whether the text starts with a mention and continues in a script that runs from left to right. */
function isLeftToRightAfterMention({ text, tokens }: RichInputState): boolean {
  const [first] = tokens;
  if (first?.kind !== 'mention' || first.start > 0) return false;
  return !STARTS_WITH_ARABIC.test(text.slice(first.end));
}
