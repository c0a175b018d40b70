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

const all = [
  BodyType.Thin,
  BodyType.AverageBuild,
  BodyType.LeanMuscular,
  BodyType.Muscle,
  BodyType.StockyMuscular,
  BodyType.Fat,
];

/** Any number of them; nothing when the user leaves them as they were. */
export const pickBodyTypes = (chosen: readonly BodyType[]): Promise<BodyType[] | undefined> =>
  showRoundedBottomSheet<BodyType[]>(<BodyTypesSheet chosen={chosen} />, { radius: 15 });

const BodyTypesSheet = observer(function BodyTypesSheet(props: { chosen: readonly BodyType[] }) {
  const close = useClose<BodyType[]>();
  const [tapped, setTapped] = useState<BodyType[]>();
  const chosen = tapped ?? props.chosen;
  const toggle = (type: BodyType) =>
    setTapped(chosen.includes(type) ? chosen.filter((other) => other !== type) : [...chosen, type]);
  return (
    <PickerSheet title={t('bodyTypePreference')} onDone={tapped && (() => close(tapped))}>
      <div className={styles.chips}>
        {all.map((type) => (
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
