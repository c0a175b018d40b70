import { observer } from 'mobx-react-lite';
import { type TextKey, t } from '@/app/texts/texts';
import { SwitchRow } from '@/ui_kit/rows/Row';
import { type SwitchName, useSwitches } from './AccountSwitches';
import { membersOnly } from './membersOnly';

export interface SwitchRowData {
  name: SwitchName;
  title: TextKey;
  note: TextKey;
}

export const SwitchRows = observer(function SwitchRows({ rows }: { rows: readonly SwitchRowData[] }) {
  const switches = useSwitches();
  return rows.map(({ name, title, note }) => (
    <SwitchRow
      key={name}
      title={t(title)}
      note={t(note)}
      isForMembers={membersOnly.has(name)}
      value={switches.isOn(name)}
      onChange={(isOn) => switches.turn(name, isOn)}
    />
  ));
});
