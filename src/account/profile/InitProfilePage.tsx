/*
 * Shows the sign-up form for avatar, nickname and birthday, and passes what the user does on to
 * one InitProfileController. The controller holds the values and the page keeps no state of its
 * own: a tap or a keystroke calls the controller, and the observer wrapper renders the page again
 * when a value it has read changes. The birthday takes a detour through a bottom sheet that works
 * on the same controller. Submitting is left to the controller too, which also decides when the
 * button is enabled.
 */
import { observer } from 'mobx-react-lite';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { calendarDay } from '@/app/timeLabels';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { AccountForm } from '../AccountForm';
import { useLogoutOnBack } from '../useLogoutOnBack';
import { BirthdayPickerSheet } from './BirthdayPickerSheet';
import { InitProfileController } from './InitProfileController';
import styles from './InitProfilePage.module.css';
import { limitNickname } from './nickname';

export default observer(function InitProfilePage() {
  useLogoutOnBack();
  const profile = usePageController((services, signal) => new InitProfileController(services, signal));
  // Read during rendering, so that the observer tracks both values. Until they are set, the page
  // shows the placeholder picture and the birthday hint.
  const { avatar, birthday } = profile;
  // The sheet gets the controller itself, not a copy of the birthday, so a choice made there
  // reaches this page without a callback.
  const openBirthdaySheet = () => showRoundedBottomSheet(<BirthdayPickerSheet profile={profile} />);
  return (
    <AccountForm title={t('completeProfile')} subtitle={t('completeProfileHint')} testId="init_profile">
      <Pressable className={styles.avatar} onClick={() => profile.pickAvatar()}>
        {avatar ? (
          <AppImage source="file" path={avatar.path} width={98} />
        ) : (
          <AppImage source="asset" path="assets/source/avatar_user.webp" width={98} />
        )}
        <span className={styles.caption}>{t('avatar')}</span>
      </Pressable>
      <AppTextField
        hint={t('nicknameHint')}
        value={profile.nickname}
        onChange={(text) => profile.setNickname(text)}
        format={limitNickname}
        end={
          <Pressable label={t('nicknameHint')} onClick={() => profile.randomizeNickname()}>
            <Icon name="assets/images/icon_random_20.svg" width={20} color="var(--text)" />
          </Pressable>
        }
      />
      <Pressable className={styles.birthday} press="none" data-empty={!birthday} onClick={openBirthdaySheet}>
        {birthday ? calendarDay(birthday, { hasYear: false }) : t('birthdayHint')}
      </Pressable>
      <GradientActionButton enabled={profile.submitEnabled} onClick={() => profile.submit()}>
        {t('startJourney')}
      </GradientActionButton>
    </AccountForm>
  );
});
