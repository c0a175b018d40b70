import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { SwitchRow } from '@/ui_kit/rows/Row';
import { type SwitchName, useSwitches } from './AccountSwitches';

export interface SwitchRowData {
  name: SwitchName;
  title: TextKey;
  note: TextKey;
  /** Others are offered a membership in its place; what is on already they can still turn off. */
  isForMembers?: boolean;
}

export const SwitchRows = observer(function SwitchRows({ rows }: { rows: readonly SwitchRowData[] }) {
  const { currentUser } = useServices();
  const switches = useSwitches();
  return rows.map(({ name, title, note, isForMembers }) => (
    <SwitchRow
      key={name}
      title={t(title)}
      note={t(note)}
      isForMembers={isForMembers}
      value={switches.isOn(name)}
      onChange={(isOn) => {
        if (isForMembers && isOn && !currentUser.isVip) void openNamedRoute('/me_vip_pop');
        else switches.turn(name, isOn);
      }}
    />
  ));
});
