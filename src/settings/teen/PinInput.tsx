import { t } from '@/app/texts/texts';
import styles from './PinInput.module.css';
import { PIN_LENGTH } from './TeenModeController';

interface PinInputProps {
  value: string;
  onChange: (value: string) => void;
  onSubmit: () => void;
}

const places = Array.from({ length: PIN_LENGTH }, (_, place) => place);

/** Shows each digit in its own box. The actual text field lies above the boxes and is transparent. */
export function PinInput({ value, onChange, onSubmit }: PinInputProps) {
  return (
    <label className={styles.pin}>
      {places.map((place) => (
        <span key={place} className={styles.place} data-next={place === value.length}>
          {value[place]}
        </span>
      ))}
      <input
        className={styles.field}
        value={value}
        onChange={({ target }) => onChange(target.value.replace(/\D/g, '').slice(0, PIN_LENGTH))}
        // Keep the invisible caret behind the last digit, whichever box the user taps.
        onSelect={({ currentTarget: field }) => {
          if (field.selectionStart === field.selectionEnd) field.setSelectionRange(PIN_LENGTH, PIN_LENGTH);
        }}
        onKeyDown={({ key }) => key === 'Enter' && onSubmit()}
        inputMode="numeric"
        enterKeyHint="go"
        autoComplete="off"
        aria-label={t('teenModeEnterPassword')}
        // biome-ignore lint/a11y/noAutofocus: the page asks for nothing else
        autoFocus
      />
    </label>
  );
}
