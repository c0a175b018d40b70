import { observer } from 'mobx-react-lite';
import { type TextKey, t } from '@/app/texts/texts';
import { ActionRow, ActionSheet } from './ActionSheet';

export type Choices<Value> = readonly (readonly [value: Value, label: TextKey])[];

interface ChoiceSheetProps<Value> {
  choices: Choices<Value>;
  setting: { value: Value; choose: (value: Value) => void };
}

/** The content of a bottom sheet for choosing one of a few values. The choice takes effect immediately. */
export const ChoiceSheet = observer(function ChoiceSheet<Value extends number>(
  props: ChoiceSheetProps<Value>,
) {
  const { choices, setting } = props;
  return (
    <ActionSheet appliesImmediately>
      {choices.map(([value, label]) => (
        <ActionRow key={value} checked={value === setting.value} onClick={() => setting.choose(value)}>
          {t(label)}
        </ActionRow>
      ))}
    </ActionSheet>
  );
});
