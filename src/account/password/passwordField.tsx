import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import type { AppTextFieldProps } from '@/ui_kit/inputs/AppTextField';
import { LONGEST_PASSWORD, type PasswordInput } from './PasswordInput';

interface PasswordFieldOptions extends Pick<AppTextFieldProps, 'hint' | 'action' | 'onSubmit'> {
  /** Before the eye. */
  mark?: ReactNode;
}

/** The text field for a password, with an eye that shows it. */
export const passwordField = (
  input: PasswordInput,
  { mark, ...options }: PasswordFieldOptions,
): AppTextFieldProps => ({
  hint: t('text00377'),
  ...options,
  value: input.text,
  onChange: (text) => input.setText(text),
  wrong: input.wrong,
  obscured: !input.visible,
  maxLength: LONGEST_PASSWORD,
  end: (
    <>
      {mark}
      <Eye input={input} />
    </>
  ),
});

function Eye({ input }: { input: PasswordInput }) {
  const icon = `assets/images/button_eyes_${input.visible ? 'on' : 'off'}_20.png`;
  return (
    <Pressable
      role="switch"
      aria-checked={input.visible}
      label={t('text00377')}
      // Taking the focus away would close the keyboard.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => input.toggle()}
    >
      <Icon name={icon} width={20} color="var(--icon)" />
    </Pressable>
  );
}
