import { observer } from 'mobx-react-lite';
import { type TextKey, t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { SwitchRow } from '@/ui_kit/rows/Row';
import { useSwitches } from './AccountSwitches';
import { membersOnly } from './membersOnly';
import type { SwitchName } from './switches';

export interface SwitchRowData {
  name: SwitchName;
  title: TextKey;
  note: TextKey;
  /** Asked before it is turned on: others see more then than one may think. */
  question?: TextKey;
}

export const SwitchRows = observer(function SwitchRows({ rows }: { rows: readonly SwitchRowData[] }) {
  const switches = useSwitches();
  const turn = async ({ name, question }: SwitchRowData, isOn: boolean) => {
    if (!isOn || !question || (await showConfirmDialog({ title: t(question) }))) switches.turn(name, isOn);
  };
  return rows.map((row) => (
    <SwitchRow
      key={row.name}
      title={t(row.title)}
      note={t(row.note)}
      isForMembers={membersOnly.has(row.name)}
      value={switches.isOn(row.name)}
      onChange={(isOn) => void turn(row, isOn)}
    />
  ));
});
