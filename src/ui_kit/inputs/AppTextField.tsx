import { observer } from 'mobx-react-lite';
import { type InputHTMLAttributes, type ReactNode, type RefObject, useId, useRef } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { Icon } from '../images/Icon';
import styles from './AppTextField.module.css';
import { isEnter } from './isEnter';
import { type LimitedText, useLimitedText } from './useLimitedText';

type InputProps = InputHTMLAttributes<HTMLInputElement>;

export type AppTextFieldProps = LimitedText & FieldOptions;

interface FieldOptions extends Pick<InputProps, 'onFocus' | 'onBlur' | 'readOnly' | 'autoFocus'> {
  hint?: string;
  /** The accessible name. By default, the hint is used. */
  label?: string;
  /** An "account" is the user's account name on another platform. */
  content?: 'text' | 'account' | 'hiddenPassword' | 'visiblePassword';
  keyboard?: InputProps['inputMode'];
  /** The label of the Enter key on a phone's keyboard. */
  action?: InputProps['enterKeyHint'];
  /** Called on Enter. By default, Enter closes the keyboard. */
  onSubmit?: () => void;
  /** Shows a button that clears the text. */
  clearable?: boolean;
  isInvalid?: boolean;
  /** Shown before and after the text. */
  start?: ReactNode;
  end?: ReactNode;
  className?: string;
  testId?: string;
  ref?: RefObject<HTMLInputElement | null>;
}

export const AppTextField = observer(function AppTextField(props: AppTextFieldProps) {
  const { value, onChange, content = 'text', onSubmit, isInvalid = false } = props;
  const id = useId();
  const ownRef = useRef<HTMLInputElement>(null);
  const input = props.ref ?? ownRef;
  const limitedTextProps = useLimitedText(props);
  const clear = () => {
    onChange('');
    input.current?.focus();
  };
  return (
    // The element is a `label`, so that a tap on the padding focuses the field.
    <label htmlFor={id} className={`${styles.field} ${props.className ?? ''}`} data-invalid={isInvalid}>
      {props.start}
      <input
        id={id}
        ref={input}
        className={styles.text}
        {...limitedTextProps}
        placeholder={props.hint}
        aria-label={props.label ?? props.hint}
        aria-invalid={isInvalid}
        type={content === 'hiddenPassword' ? 'password' : 'text'}
        inputMode={props.keyboard}
        enterKeyHint={props.action}
        onKeyDown={(event) => {
          if (!isEnter(event)) return;
          event.preventDefault();
          if (onSubmit) onSubmit();
          else event.currentTarget.blur();
        }}
        onFocus={props.onFocus}
        onBlur={props.onBlur}
        readOnly={props.readOnly}
        // biome-ignore lint/a11y/noAutofocus: for pages that open for typing
        autoFocus={props.autoFocus}
        autoComplete="off"
        // Keeps phones from starting account names and passwords with a capital letter.
        autoCapitalize={content === 'text' ? undefined : 'none'}
        spellCheck={false}
        data-testid={props.testId}
      />
      {props.clearable && value !== '' && <ClearButton onClick={clear} />}
      {props.end}
    </label>
  );
});

const ClearButton = observer(function ClearButton({ onClick }: { onClick: () => void }) {
  return (
    <Pressable
      label={t('deleteIt')}
      className={styles.clear}
      keepsFocus
      // The Tab key skips this button, because keyboard users can delete the text with the keyboard.
      tabIndex={-1}
      onClick={onClick}
    >
      <Icon name="assets/images/convo_reply_clear_14.svg" width={16} />
    </Pressable>
  );
});
