/*
 * Lets the user pick a date on wheels in a bottom sheet. What the sheet passes to `close` is what
 * the promise of `pickBirthday` resolves to. `picked` stays undefined until a wheel reports a
 * change, and until then the sheet gets no `onDone`, so the starting date alone can't be
 * confirmed.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { birthdayRange } from '@/account/profile/birthdayRange';
import { formatDate } from '@/app/dates';
import { useClose } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { DateWheels } from '@/ui_kit/inputs/DateWheels';
import { dateWithin } from '@/ui_kit/inputs/dateParts';
import { PickerSheet } from './PickerSheet';
import styles from './PickerSheet.module.css';

/** Resolves to a date such as "1996-08-14", or to undefined if the user cancels. */
export const pickBirthday = (birthday: string): Promise<string | undefined> =>
  showRoundedBottomSheet<string>(<BirthdaySheet birthday={birthday} />, { radius: 15 });

const BirthdaySheet = observer(function BirthdaySheet({ birthday }: { birthday: string }) {
  const close = useClose<string>();
  // The initializer runs only on the first render, so the allowed range stays the same while the
  // sheet is open, even past midnight.
  const [range] = useState(() => birthdayRange(new Date()));
  const [picked, setPicked] = useState<Date>();
  // If the user has no birthday yet, the picker starts at the latest allowed date.
  const [year = 0, month = 0, day = 0] = birthday.split('-').map(Number);
  // "1996-08-14" gives 1996, 8 and 14, so the month counts from 1 here. A part that is missing,
  // zero or not a number is falsy and leads to `range.last`.
  const start = year && month && day ? dateWithin(range, year, month, day) : range.last;
  return (
    <PickerSheet title={t('birthday')} onDone={picked && (() => close(formatDate(picked, 'yyyy-MM-dd')))}>
      <div className={styles.wheels}>
        <DateWheels value={picked ?? start} range={range} onChange={setPicked} isCompact />
      </div>
    </PickerSheet>
  );
});
