import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { preloadIcons } from '@/ui_kit/images/assets';
import { Icon } from '@/ui_kit/images/Icon';
import type { AppTextFieldProps } from '@/ui_kit/inputs/AppTextField';
import { MAX_PASSWORD_LENGTH, type PasswordInput } from './PasswordInput';

const eyeIcon = (isOpen: boolean) => `assets/images/button_eyes_${isOpen ? 'on' : 'off'}_20.svg`;
preloadIcons(eyeIcon(false), eyeIcon(true));

interface PasswordFieldOptions extends Pick<AppTextFieldProps, 'hint' | 'action' | 'onSubmit'> {
  /** Adds an icon that shows whether the typed password is valid. Set only for new passwords. */
  isValid?: boolean;
}

/** The text field for a password, with a button that shows the typed characters. */
export const passwordField = (
  input: PasswordInput,
  { isValid, ...options }: PasswordFieldOptions,
): AppTextFieldProps => ({
  hint: t('enterPassword'),
  ...options,
  value: input.text,
  onChange: (text) => input.setText(text),
  isInvalid: input.isInvalid,
  content: input.isVisible ? 'visiblePassword' : 'hiddenPassword',
  maxLength: MAX_PASSWORD_LENGTH,
  end: (isValid === undefined || input.text !== '') && (
    <>
      {isValid !== undefined && <ValidityMark isValid={isValid} />}
      <VisibilityButton input={input} hasNextField={options.action === 'next'} />
    </>
  ),
});

function ValidityMark({ isValid }: { isValid: boolean }) {
  const name = isValid ? 'assets/images/icon_yes_20.svg' : 'assets/images/icon_no_20.svg';
  return <AppImage source="asset" path={name} width={20} height={20} />;
}

function VisibilityButton({ input, hasNextField }: { input: PasswordInput; hasNextField: boolean }) {
  return (
    <Pressable
      role="switch"
      aria-checked={input.isVisible}
      label={t('enterPassword')}
      keepsFocus
      // The Tab key skips this button if there is another field.
      tabIndex={hasNextField ? -1 : undefined}
      onClick={() => input.toggleVisibility()}
    >
      <Icon name={eyeIcon(input.isVisible)} width={20} color="var(--icon)" />
    </Pressable>
  );
}
