import { type TextareaHTMLAttributes, useId } from 'react';
import styles from './AppTextField.module.css';
import { isEnter } from './isEnter';
import { type LimitedText, useLimitedText } from './useLimitedText';

type AppTextAreaProps = LimitedText & {
  hint: string;
  /** The field grows with its text from `minLines` to `maxLines`, then it scrolls. */
  minLines: number;
  maxLines: number;
  /** The label of the Enter key on a phone's keyboard. With "done", Enter closes the keyboard. */
  action?: TextareaHTMLAttributes<HTMLTextAreaElement>['enterKeyHint'];
  autoFocus?: boolean;
  className?: string;
};

export function AppTextArea(props: AppTextAreaProps) {
  const { hint, minLines, maxLines, action, autoFocus, className = '', ...text } = props;
  const id = useId();
  const limitedTextProps = useLimitedText(text);
  return (
    // The element is a `label`, so that a tap on the padding focuses the field.
    <label htmlFor={id} className={`${styles.field} ${className}`} data-multiline>
      <textarea
        id={id}
        className={styles.text}
        {...limitedTextProps}
        placeholder={hint}
        aria-label={hint}
        enterKeyHint={action}
        onKeyDown={(event) => {
          if (action !== 'done' || !isEnter(event)) return;
          event.preventDefault();
          event.currentTarget.blur();
        }}
        // biome-ignore lint/a11y/noAutofocus: for sheets that open for typing
        autoFocus={autoFocus}
        autoComplete="off"
        spellCheck={false}
        style={{ minHeight: `${minLines}lh`, maxHeight: `${maxLines}lh` }}
      />
    </label>
  );
}
