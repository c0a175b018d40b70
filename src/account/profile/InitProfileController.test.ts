/*
 * Tests the last sign-up step with an avatar upload that always fails. `openFirstProfile` opens
 * the controller on a fake server, and `fillInProfile` completes the form, so that `submit` gets
 * as far as the dialog about the failed upload. The tests answer that dialog or end the session,
 * then check whether `initProfile` was called and with what.
 */
import { create } from '@bufbuild/protobuf';
import { describe, expect, it, vi } from 'vitest';
import { InitReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { openController } from '@/app/navigation/testPage';
import { t } from '@/app/texts/texts';
import { startTestLogin } from '@/test/testAccount';
import { InitProfileController } from './InitProfileController';

// No face check is needed, because `uploadPhoto` would wait for its result only after a successful
// upload.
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
  const app = await startTestLogin({
    // Use a new session each time, because some API calls are throttled per session.
    preferences: { token: crypto.randomUUID(), user_status: UserStatus.UnsetRequiredProfile },
    user: { initProfile, initComplete: () => ({ ok: true }) },
  });
  const { controller: profile, end } = openController(
    (signal) => new InitProfileController(app.services, signal),
  );
  return { app, initProfile, profile, end };
}

it('a new user needs a nickname of at least 2 characters', async () => {
  const { app, profile } = await openFirstProfile();
  // One character, while the nickname needs two.
  profile.setNickname('满');
  await profile.submit();
  expect(app.toast).toBe(t('invalidNickname'));
});

it('a new user has to confirm the picked birthday', async () => {
  const { app, profile } = await openFirstProfile();
  profile.setNickname('小满');
  // Months count from 0, so this is 5 March 1999, sent later as "1999-03-05".
  profile.pickBirthday(new Date(1999, 2, 5));
  expect(profile.submitEnabled).toBe(false);
  await profile.submit();
  expect(app.toast).toBe(t('birthdayMissing'));
  profile.confirmBirthday();
  expect(profile.submitEnabled).toBe(true);
});

describe('if the avatar can’t be uploaded, a new user', () => {
  /** Opens the page, and enters a nickname, a birthday and an avatar. */
  async function fillInProfile() {
    const opened = await openFirstProfile();
    const { profile } = opened;
    profile.setNickname('小满');
    profile.pickBirthday(new Date(1999, 2, 5));
    profile.confirmBirthday();
    await profile.pickAvatar();
    return opened;
  }

  /** Waits for the dialog that offers to retry the upload, and answers it. */
  async function answerDialog(wantsToRetry: boolean) {
    // The dialog opens only after the upload has failed, so its button text is polled.
    await expect.poll(() => navigator.top?.props.cancelText).toBe(t('skip'));
    navigator.close(navigator.top, wantsToRetry);
  }

  it('can retry, or continue without an avatar', async () => {
    const { app, profile, initProfile } = await fillInProfile();
    // Awaiting this here would block the test, because `submit` waits for the dialog's answer.
    const submitted = profile.submit();
    // Retrying uploads the photo again. That fails too and opens a second dialog, which the next
    // answer closes.
    await answerDialog(true);
    expect(initProfile).not.toHaveBeenCalled();
    await answerDialog(false);
    await submitted;
    expect(initProfile.mock.calls.at(0)?.at(0)).toMatchObject({
      nickname: '小满',
      birthday: '1999-03-05',
      avatar: '',
      isFace: false,
    });
    expect(app.page[0]).toBe('/');
    expect(app.services.store.getInt('user_status')).toBe(UserStatus.NormalUser);
  });

  it('submits nothing if the session ends before they answer', async () => {
    const { profile, initProfile, end } = await fillInProfile();
    const submitted = profile.submit();
    await expect.poll(() => navigator.top?.props.cancelText).toBe(t('skip'));
    // Must come before the page change. The dialog closes with the page, and `submit` ignores its
    // result only if the signal is already aborted.
    end();
    await navigator.replaceAll('/login_login_main');
    await submitted;
    expect(initProfile).not.toHaveBeenCalled();
  });

  it('creates only one profile with a double tap', async () => {
    const { profile, initProfile } = await fillInProfile();
    // Only one dialog is answered below, so the second call has to finish without opening its own.
    const submittedTwice = Promise.all([profile.submit(), profile.submit()]);
    await answerDialog(false);
    await submittedTwice;
    expect(initProfile).toHaveBeenCalledOnce();
  });
});
