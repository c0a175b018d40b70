/*
 * Lets the user choose a birthday on date wheels. Turning them changes only `pickedBirthday` in
 * the controller, and confirming copies it to `birthday`, so cancelling leaves the profile's
 * birthday as it was.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { SheetHeader } from '@/ui_kit/dialogs/SheetHeader';
import { DateWheels } from '@/ui_kit/inputs/DateWheels';
import styles from './BirthdayPickerSheet.module.css';
import { birthdayRange } from './birthdayRange';
import type { InitProfileController } from './InitProfileController';

export const BirthdayPickerSheet = observer(function BirthdayPickerSheet(props: {
  profile: InitProfileController;
}) {
  const { profile } = props;
  const close = useClose();
  // Computed once per opening, so the wheels keep the same range object while the sheet redraws.
  const [range] = useState(() => birthdayRange(new Date()));
  const confirm = () => {
    profile.confirmBirthday();
    close();
  };
  return (
    <div className={styles.sheet} data-testid="birthday">
      <SheetHeader title={t('selectBirthday')} onCancel={() => close()} onConfirm={confirm} />
      <DateWheels
        value={profile.pickedBirthday}
        range={range}
        onChange={(date) => profile.pickBirthday(date)}
      />
    </div>
  );
});
