import type { Ref } from 'react';
import { Icon } from '../images/Icon';
import { AppTextField, type AppTextFieldProps } from './AppTextField';
import styles from './SearchField.module.css';

interface SearchFieldProps
  extends Pick<
    AppTextFieldProps,
    'value' | 'onChange' | 'action' | 'onSubmit' | 'onFocus' | 'onBlur' | 'autoFocus' | 'testId'
  > {
  hint: string;
  maxLength?: number;
  /** Makes the ends fully round. */
  round?: boolean;
  ref?: Ref<HTMLInputElement & HTMLTextAreaElement>;
}

/** A text field for searching the list below it. */
export const SearchField = ({ maxLength = 20, round = false, onSubmit, ...props }: SearchFieldProps) => (
  <AppTextField
    action={onSubmit ? 'search' : 'done'}
    {...props}
    onSubmit={
      onSubmit &&
      (() => {
        // Closes the keyboard, which would cover the results.
        (document.activeElement as HTMLElement).blur();
        onSubmit();
      })
    }
    className={`${styles.field} ${round ? styles.round : ''}`}
    maxLength={maxLength}
    clearable
    start={<Icon name="assets/svgs/icon_search.svg" width={17} color="var(--placeholder)" />}
  />
);
