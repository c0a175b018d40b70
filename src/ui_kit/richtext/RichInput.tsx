import { observer } from 'mobx-react-lite';
import { type HTMLAttributes, useEffect, useRef } from 'react';
import { isEnter } from '../inputs/isEnter';
import { connectField } from './connectField';
import styles from './RichInput.module.css';
import type { RichInputState } from './RichInputState';

interface RichInputProps {
  input: RichInputState;
  hint?: string;
  /** The name for screen readers; by default the hint. */
  label?: string;
  /** The field grows with its text between these, then it scrolls. */
  minLines?: number;
  maxLines?: number;
  /** What the keyboard's action key is called. */
  action?: HTMLAttributes<HTMLElement>['enterKeyHint'];
  /** Without it the Enter key begins a new line. */
  onSubmit?: () => void;
  /** Size and line height; --topic for the colour of tags. */
  className?: string;
  testId?: string;
}

const ARABIC = /^\P{L}*\p{Script=Arabic}/u;

/**
 * A field in which people, tags and stickers are whole things. It is an editable element and no text area: only
 * there can a picture stand among the letters, with the browser's own caret, handles and input methods.
 */
export const RichInput = observer(function RichInput(props: RichInputProps) {
  const { input, hint, minLines = 1, maxLines = 5, className = '' } = props;
  const field = useRef<HTMLDivElement>(null);
  const [first] = input.tokens;
  const isNamed = first?.kind === 'mention' && first.start === 0;
  useEffect(() => connectField(field.current!, input), [input]);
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
      data-named={isNamed && !ARABIC.test(input.text.slice(first.end))}
      data-testid={props.testId}
      style={{ minHeight: `${minLines}lh`, maxHeight: `${maxLines}lh` }}
      onKeyDown={(event) => {
        if (!isEnter(event) || event.shiftKey || !props.onSubmit) return;
        event.preventDefault();
        input.finishComposing();
        props.onSubmit();
      }}
    />
  );
});
