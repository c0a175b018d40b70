import { create } from '@bufbuild/protobuf';
import { expect, it, vi } from 'vitest';
import { InitReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { startTestAccount } from '../testAccount';
import { InitProfileController } from './InitProfileController';

vi.mock('../face/checkAvatarFace', () => ({ checkAvatarFace: () => undefined }));
vi.mock('../face/findFace', () => ({ fetchFaceModels: () => {} }));
vi.mock('@/media/avatar', () => ({
  pickAvatarPhoto: async () => ({ file: new Blob(['no picture']), path: 'local:1' }),
  uploadAvatar: async () => {
    throw new Error('The upload was interrupted');
  },
}));

/** Opens the page for the first profile. All uploads of avatars fail. */
async function openFirstProfile() {
  const initProfile = vi.fn(() => create(InitReplySchema, { status: UserStatus.NormalUser }));
  const app = await startTestAccount({
    preferences: { token: 'token-1', user_status: UserStatus.UnsetRequiredProfile },
    user: { initProfile, initComplete: () => ({ ok: true }) },
  });
  return { app, initProfile, profile: new InitProfileController(app.services) };
}

it('a new user needs a nickname of at least 2 characters', async () => {
  const { app, profile } = await openFirstProfile();
  profile.setNickname('满');
  await profile.submit();
  expect(app.toast).toBe(t('invalidNickname'));
});

it('a new user has to confirm the picked birthday', async () => {
  const { app, profile } = await openFirstProfile();
  profile.setNickname('小满');
  profile.pickBirthday(new Date(1999, 2, 5));
  expect(profile.submitEnabled).toBe(false);
  await profile.submit();
  expect(app.toast).toBe(t('birthdayMissing'));
  profile.confirmBirthday();
  expect(profile.submitEnabled).toBe(true);
});

it('a new user can retry a failed avatar upload or continue without an avatar', async () => {
  const { app, profile, initProfile } = await openFirstProfile();
  profile.setNickname('小满');
  profile.pickBirthday(new Date(1999, 2, 5));
  profile.confirmBirthday();
  await profile.pickAvatar();

  const submittedTwice = Promise.all([profile.submit(), profile.submit()]);
  const answerDialog = async (wantsToRetry: boolean) => {
    await expect.poll(() => navigator.top?.props.cancelText).toBe(t('skip'));
    navigator.close(navigator.top, wantsToRetry);
  };
  await answerDialog(true);
  await answerDialog(false);
  await submittedTwice;

  expect(initProfile).toHaveBeenCalledOnce();
  expect(initProfile.mock.calls.at(0)?.at(0)).toMatchObject({
    nickname: '小满',
    birthday: '1999-03-05',
    avatar: '',
    isFace: false,
  });
  expect(app.page[0]).toBe('/');
  expect(app.services.store.getInt('user_status')).toBe(UserStatus.NormalUser);
});
