/*
 * Tests the rules for a first profile: the nickname's limits, the random suggestions, the range of
 * birthdays, and the way from filling in the form to the main screen. The last part drives an
 * InitProfileController directly, without rendering its page, against a test account whose server
 * replies are set here. Picking a photo succeeds and uploading it fails, which leads to the dialog
 * for retrying or skipping. The date is fixed on a leap day for each test.
 */
import { create } from '@bufbuild/protobuf';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { InitReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { t, texts } from '@/app/texts/texts';
import { findBlockedWord } from '@/post/writing/blockedWords';
import { bannedWordIn } from '@/profile/edit/bannedWords';
import { startTestAccount } from '../testAccount';
import { birthdayRange } from './birthdayRange';
import { InitProfileController } from './InitProfileController';
import { limitNickname } from './nickname';
import { generateRandomNickname } from './randomNickname';

// Vitest moves these mocks above the imports, so the controller is loaded with them in place.
vi.mock('../face/findFace', () => ({ checkAvatarFace: () => undefined, fetchFaceModels: () => {} }));
vi.mock('@/media/avatar', () => ({
  pickAvatarPhoto: async () => ({ file: new Blob(['no picture']), path: 'local:1' }),
  uploadAvatar: async () => {
    throw new Error('The upload was interrupted');
  },
}));

beforeEach(() => {
  // Months count from 0, so this is 29 February 2028. Only Date is faked: real timers must keep
  // running, or expect.poll would wait in vain.
  vi.useFakeTimers({ now: new Date(2028, 1, 29), toFake: ['Date'] });
});
afterEach(() => vi.useRealTimers());

// A family emoji has a length of 8. Five Chinese characters and one family make 10 + 8 = 18, and a
// second family would make 26, so it is left out completely.
it.each([
  ['keeps 10 Chinese characters', '一二三四五六七八九十多', '一二三四五六七八九十'],
  ['counts a Latin letter as half a Chinese character', '一二三四五六七八九abc', '一二三四五六七八九ab'],
  ['keeps 20 Latin letters', 'abcdefghijklmnopqrstu', 'abcdefghijklmnopqrst'],
  ['removes spaces', ' 小 满\t的\n周末　', '小满的周末'],
  ["doesn't cut an emoji in half", '一二三四五六七八九a😀', '一二三四五六七八九a'],
  ['removes invisible characters', '\u200b\u202e\u2060\u3164\ufe0f\u200d满\u0000', '满'],
  ['keeps emojis that consist of several characters', '👨‍👩‍👧❤️👨‍👩‍👧ab', '👨‍👩‍👧❤️👨‍👩‍👧ab'],
  ["doesn't cut an emoji that consists of several characters", '小满的周末👨‍👩‍👧👨‍👩‍👧', '小满的周末👨‍👩‍👧'],
])('limitNickname %s', (_, typed, nickname) => {
  expect(limitNickname(typed)).toBe(nickname);
});

it.each(['zh', 'en'] as const)('random nicknames (%s) are valid and hardly ever repeat', async (language) => {
  await texts.use(language);
  onTestFinished(() => texts.use('zh'));
  const names = Array.from({ length: 1000 }, generateRandomNickname);
  for (const name of names) {
    expect(limitNickname(name)).toBe(name);
    expect(name.length).toBeGreaterThan(4);
    expect(bannedWordIn(name)).toBeUndefined();
    expect(findBlockedWord(name)).toBeUndefined();
    if (language === 'en') expect(name).toMatch(/^[A-Za-z\d]+$/);
  }
  expect(new Set(names).size).toBeGreaterThan(900);
});

it('a user must be at least 18 years old, even if today is 29 February', () => {
  // The current date is the faked one from beforeEach.
  expect(birthdayRange(new Date())).toEqual({ first: new Date(1948, 1, 29), last: new Date(2010, 1, 28) });
});

/** Opens the page for the first profile. All uploads of avatars fail. */
async function openFirstProfile() {
  // A mock function, so that a test can count the requests and look at their contents.
  const initProfile = vi.fn(() => create(InitReplySchema, { status: UserStatus.NormalUser }));
  const phone = await startTestAccount({
    preferences: { token: 'token-1', user_status: UserStatus.UnsetRequiredProfile },
    user: { initProfile, initComplete: () => ({ ok: true }) },
  });
  return { phone, initProfile, profile: new InitProfileController(phone.services) };
}

it('a new user needs a nickname of at least 2 characters', async () => {
  const { phone, profile } = await openFirstProfile();
  // One Chinese character has a width of 2, but the minimum counts characters, so it is still too
  // short.
  profile.setNickname('满');
  await profile.submit();
  expect(phone.toast).toBe(t('invalidNickname'));
});

it('a new user has to confirm the picked birthday', async () => {
  const { phone, profile } = await openFirstProfile();
  profile.setNickname('小满');
  profile.pickBirthday(new Date(1999, 2, 5));
  expect(profile.submitEnabled).toBe(false);
  // The controller must refuse by itself, even when submit is called while the button would be
  // disabled.
  await profile.submit();
  expect(phone.toast).toBe(t('birthdayMissing'));
  profile.confirmBirthday();
  expect(profile.submitEnabled).toBe(true);
});

it('if the upload of the avatar fails, a new user can retry or continue without it', async () => {
  const { phone, profile, initProfile } = await openFirstProfile();
  profile.setNickname('小满');
  profile.pickBirthday(new Date(1999, 2, 5));
  profile.confirmBirthday();
  await profile.pickAvatar();

  // Both calls start before either is finished, like a double tap. Together they may send only one
  // profile.
  const submittedTwice = Promise.all([profile.submit(), profile.submit()]);
  const answerDialog = async (wantsToRetry: boolean) => {
    // The dialog appears only after the upload has failed, so the test polls for it and recognises
    // it by its cancel button.
    await expect.poll(() => navigator.top?.props.cancelText).toBe(t('skip'));
    navigator.close(navigator.top, wantsToRetry);
  };
  // Retrying fails as well, which brings up the dialog a second time. Skipping then ends it.
  await answerDialog(true);
  await answerDialog(false);
  await submittedTwice;

  expect(initProfile).toHaveBeenCalledOnce();
  // Month 2 is March, hence the 03 in the birthday. Without an uploaded avatar, the request has an
  // empty address and no face.
  expect(initProfile.mock.calls.at(0)?.at(0)).toMatchObject({
    nickname: '小满',
    birthday: '1999-03-05',
    avatar: '',
    isFace: false,
  });
  expect(phone.page[0]).toBe('/');
  // The status from the server's reply must be stored, because the next start of the app chooses
  // its page by it.
  expect(phone.services.store.getInt('user_status')).toBe(UserStatus.NormalUser);
});
