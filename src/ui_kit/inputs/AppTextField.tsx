import { observer } from 'mobx-react-lite';
import { type HTMLAttributes, type ReactNode, type Ref, useId, useRef, useState } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { showToast } from '../feedback/overlay';
import { Icon } from '../images/Icon';
import { truncateText } from '../text/truncateText';
import styles from './AppTextField.module.css';
import { isEnter } from './isEnter';

export interface AppTextFieldProps {
  value: string;
  onChange: (value: string) => void;
  hint?: string;
  /** The accessible name. By default it is the hint. */
  label?: string;
  keyboard?: HTMLAttributes<HTMLInputElement>['inputMode'];
  /** The label of the Enter key on a phone's keyboard. */
  action?: HTMLAttributes<HTMLInputElement>['enterKeyHint'];
  /** Called on Enter. By default, Enter closes the keyboard, or starts a new line if there can be several. */
  onSubmit?: () => void;
  onFocus?: () => void;
  onBlur?: () => void;
  maxLength?: number;
  /** Removes what isn't allowed in the field. */
  format?: (text: string) => string;
  /** True for a hidden password, false for a password that is shown. */
  obscured?: boolean;
  /** An account name on another platform, which doesn't start with a capital letter. */
  isAccount?: boolean;
  readOnly?: boolean;
  autoFocus?: boolean;
  /** The field grows with its text up to this number of lines. */
  maxLines?: number;
  minLines?: number;
  /** Shows a cross that clears the text. */
  clearable?: boolean;
  /** Shows a red border. */
  isInvalid?: boolean;
  start?: ReactNode;
  end?: ReactNode;
  className?: string;
  testId?: string;
  ref?: Ref<HTMLInputElement & HTMLTextAreaElement>;
}

export const AppTextField = observer(function AppTextField(props: AppTextFieldProps) {
  const { value, onChange, maxLines = 1, minLines = 1, clearable = false, isInvalid = false, format } = props;
  const { maxLength = Number.POSITIVE_INFINITY } = props;
  const id = useId();
  const ownRef = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const field = (props.ref as typeof ownRef | undefined) ?? ownRef;
  const closeKeyboard = maxLines === 1 || props.action === 'done' ? () => field.current?.blur() : undefined;
  const { onSubmit = closeKeyboard } = props;
  // While an input method composes a word, the field shows all of it. `onChange` gets only what fits.
  const [composed, setComposed] = useState<string>();
  const limit = (text: string) => (format ? format(text) : truncateText(text, maxLength));
  const change = (text: string, isComposing = false) => {
    setComposed(isComposing ? text : undefined);
    const fitting = isComposing || format ? limit(text) : text;
    // A tap elsewhere ends the composition without changing the text.
    if (fitting !== value) onChange(fitting);
  };
  const remainingLength = (field: HTMLInputElement) =>
    maxLength - field.value.length + ((field.selectionEnd ?? 0) - (field.selectionStart ?? 0));
  /** Otherwise the user might notice the missing end only after sending the text. */
  const reportTruncatedPaste = (pasted: string, field: HTMLInputElement) => {
    if (!format && pasted.length > remainingLength(field)) showToast(t('textTooLong', { x: maxLength }));
  };
  const Tag = (maxLines > 1 ? 'textarea' : 'input') as 'input';
  return (
    // A `label`, so that a tap on the padding focuses the field.
    <label
      htmlFor={id}
      className={`${styles.field} ${props.className ?? ''}`}
      data-invalid={isInvalid}
      data-multiline={maxLines > 1}
    >
      {props.start}
      <Tag
        id={id}
        ref={field}
        className={styles.text}
        value={composed !== undefined && limit(composed) === value ? composed : value}
        onBeforeInput={(event) => {
          const { data, currentTarget } = event;
          if (format && isRejected(data, currentTarget, format)) event.preventDefault();
          const fitting = truncateText(data, remainingLength(currentTarget));
          if (format || fitting === data) return;
          // The browser would truncate the text itself, but could cut an emoji in two.
          event.preventDefault();
          if (fitting !== '') document.execCommand('insertText', false, fitting);
        }}
        onPaste={({ clipboardData, currentTarget }) =>
          reportTruncatedPaste(clipboardData.getData('text/plain'), currentTarget)
        }
        onChange={({ target, nativeEvent }) => change(target.value, (nativeEvent as InputEvent).isComposing)}
        onCompositionEnd={({ currentTarget }) => change(currentTarget.value)}
        placeholder={props.hint}
        aria-label={props.label ?? props.hint}
        aria-invalid={isInvalid}
        type={maxLines > 1 ? undefined : props.obscured ? 'password' : 'text'}
        inputMode={props.keyboard}
        enterKeyHint={props.action}
        onKeyDown={(event) => {
          if (!isEnter(event) || !onSubmit) return;
          event.preventDefault();
          onSubmit();
        }}
        onFocus={props.onFocus}
        onBlur={props.onBlur}
        maxLength={props.maxLength}
        readOnly={props.readOnly}
        autoFocus={props.autoFocus}
        autoComplete="off"
        // Phones would start a visible password with a capital letter.
        autoCapitalize={props.isAccount || props.obscured !== undefined ? 'none' : undefined}
        spellCheck={false}
        data-testid={props.testId}
        {...(maxLines > 1 && { style: { minHeight: `${minLines}lh`, maxHeight: `${maxLines}lh` } })}
      />
      {clearable && value !== '' && (
        <Pressable
          label={t('deleteIt')}
          className={styles.clear}
          keepsFocus
          // The Tab key skips the cross, because a keyboard can clear the field without it.
          tabIndex={-1}
          onClick={() => {
            onChange('');
            field.current?.focus();
          }}
        >
          <Icon name="assets/images/convo_reply_clear_14.svg" width={16} />
        </Pressable>
      )}
      {props.end}
    </label>
  );
});

/** Whether the format removes a typed character. It is then not inserted at all, so that the caret doesn't move. */
function isRejected(typed: string, field: HTMLInputElement, format: (text: string) => string): boolean {
  const { value, selectionStart, selectionEnd } = field;
  const [before, after] = [value.slice(0, selectionStart ?? 0), value.slice(selectionEnd ?? 0)];
  // The rest of the text may break the format, too: a nickname from another platform can contain spaces.
  return typed.length === 1 && format(before + typed + after).length <= format(before + after).length;
}
