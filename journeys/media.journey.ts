/*
 * Checks how a new user picks an avatar during sign-up, from the album or with the camera, and
 * what happens when camera access is missing. `openFirstProfile` brings a fresh account to the
 * profile page and returns helpers that share its page and token. A test chooses a source, answers
 * the permission notice, crops the picture and calls `finish`, which completes the sign-up and
 * fetches the stored avatar. The checks can thus look at the server's picture instead of the
 * preview.
 */
import { createClient } from '@connectrpc/connect';
import sharp from 'sharp';
import { describe, expect, it } from 'vitest';
import { User, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { gateway, newAccount } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { newPhone, type PhoneOptions } from './support/phone';

/** Opens the last sign-up page, on which a new user enters their profile. */
async function openFirstProfile(options: PhoneOptions = {}) {
  // The account exists but has no password yet. With this status in the preferences, the app opens
  // on the password page, so the earlier sign-up steps are skipped. A caller can override the
  // language, but not the preferences.
  const { token } = await newAccount();
  const preferences = { first_open: true, token, user_status: UserStatus.UnsetPassword };
  const opened = await newPhone({ language: 'en', ...options, preferences });
  const { page } = opened;
  await page.getByPlaceholder('Enter Password').fill('secret-1');
  await page.getByPlaceholder('Confirm Password').fill('secret-1');
  await page.getByText('Next').click();
  const profile = page.getByTestId('init_profile');
  return {
    ...opened,
    profile,
    crop: page.getByTestId('crop'),
    allowAccess: () => page.getByTestId('permission_notice').getByRole('button').first().click(),
    async choosePhotoFrom(source: 'Choose from Album' | 'Take Photo') {
      await profile.getByText('Avatar Photo').click();
      await page.getByTestId('photo_source').last().getByText(source).click();
    },
    /** Completes the sign-up, and returns the avatar that the server has stored. */
    async finish() {
      await profile.getByText('Select Birthday').click();
      await page.getByTestId('birthday').getByText('OK').click();
      await profile.getByRole('button', { name: 'Choose a unique nickname!' }).click();
      await profile.getByText('Start your Quon journey!').click();
      await page.getByTestId('main').waitFor();
      const headers = { Authorization: `Bearer ${token}` };
      const { avatar } = await createClient(User, gateway()).getProfile({}, { headers });
      // Downloads the picture through the app's own host. The bytes travel as a plain array of
      // numbers, because the result of `evaluate` has to be serializable.
      const bytes = await page.evaluate(async (url) => {
        const response = await fetch(`/fetch?url=${encodeURIComponent(url)}`);
        return [...new Uint8Array(await response.arrayBuffer())];
      }, avatar);
      return sharp(Buffer.from(bytes));
    },
  };
}

/**
 * Creates a photo of 600 x 900 pixels with a red, a green and a blue stripe. Its pixels are stored sideways,
 * and its EXIF data contain the rotation.
 */
async function createPortrait(): Promise<Buffer> {
  const stripe = (background: string, top: number) => ({
    input: { create: { width: 600, height: 300, channels: 3 as const, background } },
    top,
    left: 0,
  });
  const picture = sharp({ create: { width: 600, height: 900, channels: 3, background: '#000' } });
  const upright = await picture
    .composite([stripe('#f00', 0), stripe('#0f0', 300), stripe('#00f', 600)])
    .png()
    .toBuffer();
  // Turning the picture left stores it as 900 x 600 pixels, and orientation 6 tells a viewer to
  // turn it right again. Code that ignores the EXIF data would see the stripes side by side.
  return sharp(upright).rotate(-90).withMetadata({ orientation: 6 }).jpeg().toBuffer();
}

describe('an avatar', () => {
  it('from the album is cropped to the area that the user has selected', async () => {
    const { page, crop, choosePhotoFrom, allowAccess, finish, screenshot } = await openFirstProfile();
    await choosePhotoFrom('Choose from Album');
    // Starts to wait before the tap that opens the file chooser, because an event that fires
    // earlier would be missed.
    const chooser = page.waitForEvent('filechooser');
    await allowAccess();
    await (await chooser).setFiles({
      name: 'me.jpg',
      mimeType: 'image/jpeg',
      buffer: await createPortrait(),
    });
    const picture = crop.locator('img');
    await picture.waitFor();
    await picture.hover();
    await page.mouse.down();
    // Drags the picture down, which moves its upper part into the crop area. Of the 900 rows, the
    // square then covers the first 600: red down to 300, green below, and no blue.
    await page.mouse.move(200, 800, { steps: 5 });
    await page.mouse.up();
    await screenshot('crop');
    await expectVisible(crop.getByText('OK'));
    // The second click of the double click must not disturb the crop or the sign-up that follows.
    await crop.getByText('OK').dblclick();
    await crop.waitFor({ state: 'detached' });

    const avatar = await finish();
    const { data, info } = await avatar.raw().toBuffer({ resolveWithObject: true });
    expect([info.width, info.height]).toEqual([600, 600]);
    const colorAt = (y: number) => {
      // Finds the pixel in the middle of row `y`. With three channels, row 20 gives (20 * 600 +
      // 300) * 3 = 36900.
      const offset = (y * info.width + info.width / 2) * info.channels;
      // JPEG changes colors slightly, so a channel counts as on or off instead of being compared
      // exactly.
      const [red, green, blue] = [...data.subarray(offset, offset + 3)].map((channel) => channel > 127);
      return { red, green, blue };
    };
    expect(colorAt(20)).toEqual({ red: true, green: false, blue: false });
    expect(colorAt(580)).toEqual({ red: false, green: true, blue: false });
  });

  it('can be taken with the camera', async () => {
    const { page, crop, choosePhotoFrom, allowAccess, finish } = await openFirstProfile({
      permissions: ['camera'],
    });
    await choosePhotoFrom('Take Photo');
    await allowAccess();
    const camera = page.getByTestId('camera');
    const confirm = camera.getByText('Confirm');
    await expectVisible(camera.getByRole('button', { name: 'Take Photo' }));
    await camera.getByRole('button', { name: 'Take Photo' }).click();
    await confirm.waitFor();
    // Going back discards the first photo but keeps the camera open, so a second one can be taken.
    await page.goBack();
    await camera.getByRole('button', { name: 'Take Photo' }).click();
    await confirm.dblclick();
    await crop.getByText('OK').click();
    await crop.waitFor({ state: 'detached' });
    expect((await (await finish()).metadata()).width).toBe(750);
  });

  it('can’t be taken without the camera permission, and a dialog explains how to grant it', async () => {
    const { page, choosePhotoFrom, allowAccess, profile } = await openFirstProfile();
    await choosePhotoFrom('Take Photo');
    // Denying the app's own notice must not be final: the next attempt has to show it again.
    // Allowing it there then leads to the browser's refusal, since this phone was opened without
    // the camera permission.
    await page.getByTestId('permission_notice').getByText('Deny').click();
    await choosePhotoFrom('Take Photo');
    await allowAccess();
    const dialog = page.getByTestId('confirm_dialog');
    await dialog.getByText('Pls enable camera permission in Settings').waitFor();
    await dialog.getByRole('button').nth(1).click();
    await page.getByText('Your browser’s site settings').waitFor();
    await page.goBack();
    await profile.getByText('Avatar Photo').waitFor();
  });
});
