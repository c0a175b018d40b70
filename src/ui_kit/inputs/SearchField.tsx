import type { Ref } from 'react';
import { Icon } from '../images/Icon';
import { AppTextField, type AppTextFieldProps } from './AppTextField';
import styles from './SearchField.module.css';

interface SearchFieldProps
  extends Pick<
    AppTextFieldProps,
    'value' | 'onChange' | 'onSubmit' | 'onFocus' | 'onBlur' | 'autoFocus' | 'testId'
  > {
  hint: string;
  maxLength?: number;
  /** Fully round ends, where sheets have them. */
  round?: boolean;
  ref?: Ref<HTMLInputElement & HTMLTextAreaElement>;
}

/** The low field above a list, in which one looks for something in it. */
export const SearchField = ({ maxLength = 20, round = false, ...props }: SearchFieldProps) => (
  <AppTextField
    {...props}
    className={`${styles.field} ${round ? styles.round : ''}`}
    maxLength={maxLength}
    action={props.onSubmit ? 'search' : 'done'}
    clearable
    start={<Icon name="assets/svgs/icon_search.svg" width={17} color="var(--placeholder)" />}
  />
);
