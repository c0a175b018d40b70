/*
 * Lets the user choose one category from chips and closes with that choice as the result. The
 * chips follow the insertion order of `categoryLabels`, so reordering that map reorders the sheet.
 */
import { observer } from 'mobx-react-lite';
import type { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { categoryLabels } from '../categories';
import styles from './PlaceCategorySheet.module.css';

export const PlaceCategorySheet = observer(function PlaceCategorySheet({
  selected,
}: {
  /**
   * `UNSPECIFIED` has no entry in `categoryLabels`, so a form without a category shows no chip as
   * checked.
   */
  selected: PlaceCategory;
}) {
  const close = useClose<PlaceCategory>();
  return (
    <div className={styles.sheet} role="radiogroup" aria-label={t('placeTypeHint')} data-testid="choose_type">
      <h2>{t('placeTypeHint')}</h2>
      <div className={styles.chips}>
        {[...categoryLabels].map(([category, label]) => (
          <Pressable
            key={category}
            className={styles.chip}
            role="radio"
            aria-checked={category === selected}
            onClick={() => close(category)}
          >
            {t(label)}
          </Pressable>
        ))}
      </div>
    </div>
  );
});
