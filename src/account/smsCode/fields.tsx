import { observer } from 'mobx-react-lite';
import type { MouseEvent } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppTextField, type AppTextFieldProps } from '@/ui_kit/inputs/AppTextField';
import { phoneDigits } from '../phoneNumber';
import styles from './fields.module.css';
import { codeDigits, type PhoneAndCode } from './PhoneAndCode';

interface PhoneFieldProps {
  form: Pick<PhoneAndCode, 'phone' | 'setPhone' | 'wrong'>;
  onSubmit?: () => void;
}

/** To the field below: for the code, or a password. */
const goOn = () => {
  const next = document.activeElement?.closest('label')?.nextElementSibling as HTMLLabelElement | null;
  next?.control?.focus();
};

export const PhoneField = observer(function PhoneField({ form, onSubmit = goOn }: PhoneFieldProps) {
  return (
    <AppTextField
      start={<span className={styles.areaCode}>+86</span>}
      hint={t('enterPhone')}
      value={form.phone}
      onChange={(text) => form.setPhone(text)}
      format={phoneDigits}
      isInvalid={form.wrong === 'phone'}
      keyboard="numeric"
      action="next"
      onSubmit={onSubmit}
      clearable
      autoFocus
    />
  );
});

/** The text field for the code, with the button that has one sent at its end. */
export const codeField = (form: PhoneAndCode, onSubmit: () => void): AppTextFieldProps => ({
  hint: t('enterCode'),
  value: form.code,
  onChange: (text) => form.setCode(text),
  format: codeDigits,
  isInvalid: form.wrong === 'code',
  keyboard: 'numeric',
  action: 'go',
  onSubmit,
  end: <SendButton form={form} />,
});

const SendButton = observer(function SendButton({ form }: { form: PhoneAndCode }) {
  const { left } = form.sms.countdown;
  const send = ({ currentTarget }: MouseEvent<HTMLButtonElement>) => {
    form.sendCode();
    // The code is what the user types next.
    if (form.wrong !== 'phone') currentTarget.closest('label')?.control?.focus();
  };
  return (
    <Pressable className={styles.send} disabled={left > 0} keepsFocus onClick={send}>
      {left > 0 ? t('getCodeAgainIn', { x: left }) : t('getCode')}
    </Pressable>
  );
});
