import { Icon } from '../images/Icon';
import { AppTextField, type AppTextFieldProps } from './AppTextField';
import styles from './SearchField.module.css';

type ForwardedProps =
  | 'value'
  | 'onChange'
  | 'maxLength'
  | 'action'
  | 'onSubmit'
  | 'onFocus'
  | 'onBlur'
  | 'autoFocus'
  | 'testId'
  | 'ref';

interface SearchFieldProps extends Pick<AppTextFieldProps, ForwardedProps> {
  hint: string;
  /** Makes the ends fully round. */
  round?: boolean;
}

/** A text field for searching the list below it. */
export function SearchField({ maxLength = 20, round = false, onSubmit, ...props }: SearchFieldProps) {
  const closeKeyboardAndSubmit = () => {
    // Close the keyboard, which would cover the results.
    (document.activeElement as HTMLElement).blur();
    onSubmit?.();
  };
  return (
    <AppTextField
      action={onSubmit ? 'search' : 'done'}
      {...props}
      onSubmit={closeKeyboardAndSubmit}
      className={`${styles.field} ${round ? styles.round : ''}`}
      maxLength={maxLength}
      clearable
      start={<Icon name="assets/svgs/icon_search.svg" width={17} color="var(--placeholder)" />}
    />
  );
}
