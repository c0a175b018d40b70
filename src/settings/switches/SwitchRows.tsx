/*
 * Renders a row for each given switch and connects it to the account's switches. Values come from
 * `isOn`, and changes go through `turn`, after a question if the row has one.
 */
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
  /** The question that the user must confirm before the switch turns on. */
  confirmation?: TextKey;
}

export const SwitchRows = observer(function SwitchRows({ rows }: { rows: readonly SwitchRowData[] }) {
  const switches = useSwitches();
  const turn = async ({ name, confirmation }: SwitchRowData, isOn: boolean) => {
    // The dialog opens only when a switch with a `confirmation` is being turned on. If the user
    // declines, nothing is called and the switch keeps its value.
    if (!isOn || !confirmation || (await showConfirmDialog({ title: t(confirmation) })))
      switches.turn(name, isOn);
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
