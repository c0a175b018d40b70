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
  /** The name for screen readers; by default the hint. */
  label?: string;
  keyboard?: HTMLAttributes<HTMLInputElement>['inputMode'];
  /** What the keyboard's action key is called. */
  action?: HTMLAttributes<HTMLInputElement>['enterKeyHint'];
  /** By default that key closes the keyboard, or begins the next line where there are several and it isn't "done". */
  onSubmit?: () => void;
  onFocus?: () => void;
  onBlur?: () => void;
  maxLength?: number;
  /** Makes what was typed fit the field. */
  format?: (text: string) => string;
  obscured?: boolean;
  /** A name or number as another company gave it, in which each letter's case is the user's. */
  isAccount?: boolean;
  readOnly?: boolean;
  autoFocus?: boolean;
  /** More than one line grows with its text up to this many. */
  maxLines?: number;
  minLines?: number;
  /** A cross that empties the field while it holds text. */
  clearable?: boolean;
  /** The field at fault keeps a red edge until its text changes. */
  wrong?: boolean;
  start?: ReactNode;
  end?: ReactNode;
  className?: string;
  testId?: string;
  ref?: Ref<HTMLInputElement & HTMLTextAreaElement>;
}

export const AppTextField = observer(function AppTextField(props: AppTextFieldProps) {
  const { value, onChange, maxLines = 1, minLines = 1, clearable = false, wrong = false, format } = props;
  const { maxLength = Number.POSITIVE_INFINITY } = props;
  const id = useId();
  const own = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const field = (props.ref as typeof own | undefined) ?? own;
  const close = maxLines === 1 || props.action === 'done' ? () => field.current?.blur() : undefined;
  const { onSubmit = close } = props;
  // A word is left alone until it has been composed, and may be too long until then: only what fits leaves the field.
  const [composed, setComposed] = useState<string>();
  const limit = (text: string) => (format ? format(text) : truncateText(text, maxLength));
  const change = (text: string, isComposing = false) => {
    setComposed(isComposing ? text : undefined);
    const fitting = isComposing || format ? limit(text) : text;
    // A tap elsewhere also ends a word, and changes nothing.
    if (fitting !== value) onChange(fitting);
  };
  const roomIn = (field: HTMLInputElement) =>
    maxLength - field.value.length + ((field.selectionEnd ?? 0) - (field.selectionStart ?? 0));
  /** Otherwise the user might notice the missing end only after sending the text. */
  const reportTruncatedPaste = (pasted: string, field: HTMLInputElement) => {
    if (!format && pasted.length > roomIn(field)) showToast(t('textTooLong', { x: maxLength }));
  };
  const Tag = (maxLines > 1 ? 'textarea' : 'input') as 'input';
  return (
    // A tap beside the text belongs to the field, too.
    <label
      htmlFor={id}
      className={`${styles.field} ${props.className ?? ''}`}
      data-wrong={wrong}
      data-lines={maxLines > 1}
    >
      {props.start}
      <Tag
        id={id}
        ref={field}
        className={styles.text}
        value={composed !== undefined && limit(composed) === value ? composed : value}
        onBeforeInput={(event) => {
          const { data, currentTarget } = event;
          if (format && vanishes(data, currentTarget, format)) event.preventDefault();
          const fitting = truncateText(data, roomIn(currentTarget));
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
        aria-invalid={wrong}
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
        // Phones begin a text with a capital, also a password that is shown.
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
          // The Tab key goes on to the next field: at a keyboard nobody needs the cross.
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

/** A sign that the format would only take away again stays out: the caret then needn't move, nor anything else go. */
function vanishes(typed: string, field: HTMLInputElement, format: (text: string) => string): boolean {
  const { value, selectionStart, selectionEnd } = field;
  const [before, after] = [value.slice(0, selectionStart ?? 0), value.slice(selectionEnd ?? 0)];
  // What stands there needn't fit: names from elsewhere have spaces.
  return typed.length === 1 && format(before + typed + after).length <= format(before + after).length;
}
