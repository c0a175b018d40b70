import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppTextField, type AppTextFieldProps } from '@/ui_kit/inputs/AppTextField';
import { phoneDigits } from '../phoneNumber';
import styles from './fields.module.css';
import { codeDigits, type PhoneAndCode } from './PhoneAndCode';

interface PhoneFieldProps {
  form: Pick<PhoneAndCode, 'phone' | 'setPhone' | 'invalidField'>;
  onSubmit?: () => void;
}

/** Focuses the field below the phone number, which is for the code or the password. */
const focusNextField = () => {
  const next = document.activeElement?.closest('label')?.nextElementSibling as HTMLLabelElement | null;
  next?.control?.focus();
};

export const PhoneField = observer(function PhoneField({ form, onSubmit = focusNextField }: PhoneFieldProps) {
  return (
    <AppTextField
      start={<span className={styles.areaCode}>+86</span>}
      hint={t('enterPhone')}
      value={form.phone}
      onChange={(text) => form.setPhone(text)}
      format={phoneDigits}
      isInvalid={form.invalidField === 'phone'}
      keyboard="numeric"
      action="next"
      onSubmit={onSubmit}
      clearable
      autoFocus
    />
  );
});

/** The text field for the code, with a button that sends a code. */
export const codeField = (form: PhoneAndCode, onSubmit: () => void): AppTextFieldProps => ({
  hint: t('enterCode'),
  value: form.code,
  onChange: (text) => form.setCode(text),
  format: codeDigits,
  isInvalid: form.invalidField === 'code',
  keyboard: 'numeric',
  action: 'go',
  onSubmit,
  end: <SendButton form={form} />,
});

const SendButton = observer(function SendButton({ form }: { form: PhoneAndCode }) {
  const { secondsLeft } = form.sms.countdown;
  const send = ({ currentTarget }: MouseEvent<HTMLButtonElement>) => {
    form.sendCode();
    // The user types the code next, so focus its field.
    if (form.invalidField !== 'phone') currentTarget.closest('label')?.control?.focus();
  };
  return (
    <Pressable className={styles.send} disabled={secondsLeft > 0} keepsFocus onClick={send}>
      {secondsLeft > 0 ? t('getCodeAgainIn', { x: secondsLeft }) : t('getCode')}
    </Pressable>
  );
});
