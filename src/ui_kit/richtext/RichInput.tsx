import { observer } from 'mobx-react-lite';
import { type HTMLAttributes, useEffect, useRef } from 'react';
import { isEnter } from '../inputs/isEnter';
import { bindField } from './bindField';
import styles from './RichInput.module.css';
import type { RichInputState } from './RichInputState';

interface RichInputProps {
  input: RichInputState;
  hint?: string;
  /** For screen readers. The default is the hint. */
  label?: string;
  /** The field grows with its text up to `maxLines`, then it scrolls. */
  minLines?: number;
  maxLines?: number;
  /** The label of the Enter key on the phone's keyboard. */
  action?: HTMLAttributes<HTMLElement>['enterKeyHint'];
  /** Called by the Enter key, which otherwise starts a new line. */
  onSubmit?: () => void;
  /** Can set `--topic`, the colour of topics. */
  className?: string;
  testId?: string;
}

const STARTS_WITH_ARABIC = /^\P{L}*\p{Script=Arabic}/u;

/**
 * A text field with mentions, topics and stickers. It is a contenteditable element, because a `<textarea>` can't show
 * pictures between the letters.
 */
export const RichInput = observer(function RichInput(props: RichInputProps) {
  const { input, hint, minLines = 1, maxLines = 5, className = '' } = props;
  const field = useRef<HTMLDivElement>(null);
  const [firstToken] = input.tokens;
  const startsWithMention = firstToken?.kind === 'mention' && firstToken.start === 0;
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
      data-left-to-right={startsWithMention && !STARTS_WITH_ARABIC.test(input.text.slice(firstToken.end))}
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
