import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { prefetchIcons } from '@/ui_kit/images/assets';
import { Icon } from '@/ui_kit/images/Icon';
import type { AppTextFieldProps } from '@/ui_kit/inputs/AppTextField';
import { MAX_PASSWORD_LENGTH, type PasswordInput } from './PasswordInput';

const eye = (open: boolean) => `assets/images/button_eyes_${open ? 'on' : 'off'}_20.svg`;
prefetchIcons(eye(false), eye(true));

interface PasswordFieldOptions extends Pick<AppTextFieldProps, 'hint' | 'action' | 'onSubmit'> {
  /** For a new password: whether what was typed will do. A mark tells it, once there is something. */
  good?: boolean;
}

/** The text field for a password, with an eye that shows it. */
export const passwordField = (
  input: PasswordInput,
  { good, ...options }: PasswordFieldOptions,
): AppTextFieldProps => ({
  hint: t('enterPassword'),
  ...options,
  value: input.text,
  onChange: (text) => input.setText(text),
  isInvalid: input.wrong,
  obscured: !input.visible,
  maxLength: MAX_PASSWORD_LENGTH,
  end: (good === undefined || input.text !== '') && (
    <>
      {good !== undefined && <Mark good={good} />}
      <Eye input={input} isBetween={options.action === 'next'} />
    </>
  ),
});

function Mark({ good }: { good: boolean }) {
  const name = good ? 'assets/images/icon_yes_20.svg' : 'assets/images/icon_no_20.svg';
  return <AppImage source="asset" path={name} width={20} height={20} />;
}

function Eye({ input, isBetween }: { input: PasswordInput; isBetween: boolean }) {
  return (
    <Pressable
      role="switch"
      aria-checked={input.visible}
      label={t('enterPassword')}
      keepsFocus
      // The Tab key goes on to the next field.
      tabIndex={isBetween ? -1 : undefined}
      onClick={() => input.toggle()}
    >
      <Icon name={eye(input.visible)} width={20} color="var(--icon)" />
    </Pressable>
  );
}
