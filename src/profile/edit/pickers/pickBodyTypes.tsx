/*
 * Lets the user switch body types on and off in a bottom sheet. The sheet shows the caller's
 * selection until the first tap. From then on its own copy in `picked` counts, and that copy is
 * what `close` hands to the promise of `pickBodyTypes`.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { BodyType } from '@/api/schema/gen/user/v1/user_pb';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { bodyTypeLabel } from '@/ui_kit/users/profileLabels';
import { PickerSheet } from './PickerSheet';
import styles from './PickerSheet.module.css';

const bodyTypes = [
  BodyType.Thin,
  BodyType.AverageBuild,
  BodyType.LeanMuscular,
  BodyType.Muscle,
  BodyType.StockyMuscular,
  BodyType.Fat,
];

/** Resolves to the selected body types, or to undefined if the user cancels. */
export const pickBodyTypes = (chosen: readonly BodyType[]): Promise<BodyType[] | undefined> =>
  showRoundedBottomSheet<BodyType[]>(<BodyTypesSheet chosen={chosen} />, { radius: 15 });

const BodyTypesSheet = observer(function BodyTypesSheet(props: { chosen: readonly BodyType[] }) {
  const close = useClose<BodyType[]>();
  // Undefined means that nothing was tapped, so there is no `onDone`. An empty array is truthy, so
  // a user who deselects everything can still confirm that.
  const [picked, setPicked] = useState<BodyType[]>();
  const chosen = picked ?? props.chosen;
  // Builds a new array, because the caller's is readonly and React ignores a state that is the
  // same object. A type that is switched on goes to the end: tapping Thin twice turns [Thin, Fat]
  // into [Fat] and then [Fat, Thin].
  const toggle = (type: BodyType) =>
    setPicked(chosen.includes(type) ? chosen.filter((other) => other !== type) : [...chosen, type]);
  return (
    <PickerSheet title={t('bodyTypePreference')} onDone={picked && (() => close(picked))}>
      <div className={styles.chips}>
        {bodyTypes.map((type) => (
          <Pressable
            key={type}
            className={styles.chip}
            aria-pressed={chosen.includes(type)}
            onClick={() => toggle(type)}
          >
            {bodyTypeLabel(type)}
          </Pressable>
        ))}
      </div>
    </PickerSheet>
  );
});
