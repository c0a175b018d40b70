import { createClient } from '@connectrpc/connect';
import sharp from 'sharp';
import { describe, expect, it } from 'vitest';
import { User, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import { gateway, newAccount } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { newPhone, type PhoneOptions } from './support/phone';

/** Signs up a new user up to the page for their first profile. */
async function openFirstProfile(options: PhoneOptions = {}) {
  const { token } = await newAccount();
  const preferences = { first_open: true, token, user_status: UserStatus.UnsetPassword };
  const opened = await newPhone({ ...options, preferences });
  const { page } = opened;
  await page.getByPlaceholder('请输入密码').fill('secret-1');
  await page.getByPlaceholder('请再次输入密码').fill('secret-1');
  await page.getByText('下一步').click();
  const profile = page.getByTestId('init_profile');
  return {
    ...opened,
    profile,
    crop: page.getByTestId('crop'),
    allow: () => page.getByTestId('permission_notice').getByRole('button').first().click(),
    async choose(source: string) {
      await profile.getByText('头像').click();
      await page.getByTestId('photo_source').last().getByText(source).click();
    },
    /** Completes the sign-up, and returns the avatar that the server has stored. */
    async finish() {
      await profile.getByText('选择你的生日').click();
      await page.getByTestId('birthday').getByText('确定').click();
      await profile.getByRole('button', { name: '取一个独特的昵称吧！' }).click();
      await profile.getByText('开启你的Quon之旅').click();
      await page.getByTestId('main').waitFor();
      const headers = { Authorization: `Bearer ${token}` };
      const { avatar } = await createClient(User, gateway()).getProfile({}, { headers });
      const path = `/fetch?url=${encodeURIComponent(avatar)}`;
      const bytes = await page.evaluate(async (address) => {
        const response = await fetch(address);
        return [...new Uint8Array(await response.arrayBuffer())];
      }, path);
      return sharp(Buffer.from(bytes));
    },
  };
}

/**
 * A photo of 600 x 900 pixels with a red, a green and a blue stripe. It is stored sideways, with EXIF
 * rotation.
 */
function portrait(): Promise<Buffer> {
  const stripe = (background: string, top: number) => ({
    input: { create: { width: 600, height: 300, channels: 3 as const, background } },
    top,
    left: 0,
  });
  const picture = sharp({ create: { width: 600, height: 900, channels: 3, background: '#000' } });
  return picture
    .composite([stripe('#f00', 0), stripe('#0f0', 300), stripe('#00f', 600)])
    .png()
    .toBuffer()
    .then((upright) => sharp(upright).rotate(-90).withMetadata({ orientation: 6 }).jpeg().toBuffer());
}

describe('an avatar', () => {
  it('from the album is cropped to the area that the user has moved into the square', async () => {
    const { page, crop, choose, allow, finish, screenshot } = await openFirstProfile();
    await choose('从相册选择');
    const chooser = page.waitForEvent('filechooser');
    await allow();
    await (await chooser).setFiles({ name: 'me.jpg', mimeType: 'image/jpeg', buffer: await portrait() });
    const picture = crop.locator('img');
    await picture.waitFor();
    await picture.hover();
    await page.mouse.down();
    await page.mouse.move(200, 800, { steps: 5 });
    await page.mouse.up();
    await screenshot('crop');
    await expectVisible(crop.getByText('确定'));
    await crop.getByText('确定').dblclick();
    await crop.waitFor({ state: 'detached' });

    const avatar = await finish();
    const { data, info } = await avatar.raw().toBuffer({ resolveWithObject: true });
    expect([info.width, info.height]).toEqual([600, 600]);
    const colourAt = (y: number) => [...data.subarray((y * 600 + 300) * 3, (y * 600 + 300) * 3 + 3)];
    const [red, green] = [colourAt(20), colourAt(580)];
    expect(red[0]).toBeGreaterThan(200);
    expect(green[1]).toBeGreaterThan(200);
  });

  it('can be taken with the camera', async () => {
    const { page, crop, choose, allow, finish } = await openFirstProfile({ permissions: ['camera'] });
    await choose('拍照');
    await allow();
    const camera = page.getByTestId('camera');
    const confirm = camera.getByText('确认');
    await expectVisible(camera.getByRole('button', { name: '拍照' }));
    await camera.getByRole('button', { name: '拍照' }).click();
    await confirm.waitFor();
    await page.goBack();
    await camera.getByRole('button', { name: '拍照' }).click();
    await confirm.dblclick();
    await crop.getByText('确定').click();
    await crop.waitFor({ state: 'detached' });
    expect((await (await finish()).metadata()).width).toBe(750);
  });

  it('needs the camera permission: if it is denied, a dialog explains how to grant it', async () => {
    const { page, choose, allow, profile } = await openFirstProfile();
    await choose('拍照');
    await page.getByTestId('permission_notice').getByText('拒绝').click();
    await choose('拍照');
    await allow();
    const dialog = page.getByTestId('confirm_dialog');
    await dialog.getByText('请先在系统设置中开启相机权限').waitFor();
    await dialog.getByRole('button').nth(1).click();
    await page.getByText('浏览器的网站设置').waitFor();
    await page.goBack();
    await profile.getByText('头像').waitFor();
  });
});
