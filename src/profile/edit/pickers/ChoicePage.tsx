/*
 * Shows labeled numbers as radio buttons or checkboxes and closes with the selected ones. Until
 * the user changes something, the selection comes from the options and the button for finishing is
 * disabled. After that, the page's own state takes over.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import styles from './ChoicePage.module.css';
import { DoneButton } from './DoneButton';

export interface ChoicePageOptions {
  title: string;
  values: readonly number[];
  chosen: readonly number[];
  labelOf: (value: number) => string;
  /** Whether the user can select any number of values, including none. Otherwise they select exactly one. */
  isMultiple?: boolean;
}

export default observer(function ChoicePage({ options }: { options: ChoicePageOptions }) {
  const { title, values, labelOf, isMultiple = false } = options;
  const close = useClose<number[]>();
  // Undefined means that nothing has been changed yet. An empty list is different: it is a valid
  // result of a multiple choice and keeps the button enabled.
  const [ticked, setTicked] = useState<readonly number[]>();
  const chosen = ticked ?? options.chosen;
  const tick = (value: number) => {
    // Tapping the selected radio button does nothing, so it can't be cleared and doesn't enable
    // the button.
    if (!isMultiple) return chosen.includes(value) || setTicked([value]);
    // New values go to the end: from [5, 2], tapping 7 gives [5, 2, 7], and then tapping 5 gives
    // [2, 7].
    setTicked(chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value]);
  };
  return (
    <Page title={title} end={<DoneButton onClick={ticked && (() => close([...ticked]))} />} testId="choices">
      <div className={styles.rows} role={isMultiple ? 'group' : 'radiogroup'}>
        {values.map((value) => (
          <Pressable
            key={value}
            className={styles.row}
            press="row"
            role={isMultiple ? 'checkbox' : 'radio'}
            aria-checked={chosen.includes(value)}
            onClick={() => tick(value)}
          >
            {labelOf(value) || t('jobNone')}
            {chosen.includes(value) && (
              <Icon name="assets/images/icon_yes_20.svg" width={20} color="var(--primary)" />
            )}
          </Pressable>
        ))}
      </div>
    </Page>
  );
});
