/*
 * Renders the text field for a map's place search and keeps no state of its own. The parent owns
 * the text: an edit goes out through `onChange` and comes back as the new `text`.
 */
import { observer } from 'mobx-react-lite';
import type { Ref } from 'react';
import { t } from '@/app/texts/texts';
import { Icon } from '@/ui_kit/images/Icon';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import styles from './PlaceSearchField.module.css';

interface PlaceSearchFieldProps {
  text: string;
  onChange: (text: string) => void;
  onSubmit: () => void;
  /**
   * Gets true on focus and false on blur, so one callback covers both events.
   */
  onFocus?: (isFocused: boolean) => void;
  ref?: Ref<HTMLInputElement & HTMLTextAreaElement>;
}

export const PlaceSearchField = observer(function PlaceSearchField(props: PlaceSearchFieldProps) {
  const { text, onChange, onSubmit, onFocus, ref } = props;
  return (
    <AppTextField
      ref={ref}
      className={styles.field}
      value={text}
      onChange={onChange}
      onSubmit={onSubmit}
      onFocus={() => onFocus?.(true)}
      onBlur={() => onFocus?.(false)}
      hint={t('searchMap')}
      action="search"
      maxLength={30}
      clearable
      start={<Icon name="assets/svgs/icon_search.svg" width={17} color="var(--placeholder)" />}
      testId="place_search"
    />
  );
});
