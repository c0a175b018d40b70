import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { control, injectFault, newUser } from './support/backEnd';
import { drag } from './support/drag';
import { loadedImage } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { openLink } from './support/openLink';
import type { Phone } from './support/phone';
import { findPostWithPhotos } from './support/posts';
import { signedInPhone } from './support/signIn';

type Account = Awaited<ReturnType<typeof newUser>>;

/** Two people who have their chat with each other open. */
async function openTwoPhones() {
  const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: '本' })]);
  await control('say', { from: ann.userId, to: ben.userId, text: '在吗' });
  const options = { permissions: ['microphone', 'camera'] };
  const phones = await Promise.all([signedInPhone(options, ann), signedInPhone(options, ben)]);
  const [annsList, bensList] = await Promise.all([
    openChat(phones[0].page, ben),
    openChat(phones[1].page, ann),
  ]);
  return { ann, ben, anns: phones[0], bens: phones[1], annsList, bensList };
}

const picture = async (name: string, background: string) => ({
  name,
  mimeType: 'image/jpeg',
  buffer: await sharp({ create: { width: 600, height: 400, channels: 3, background } })
    .jpeg()
    .toBuffer(),
});

/** Chooses files in the album that `open` opens. */
async function choose(page: Page, open: () => Promise<void>, files: Awaited<ReturnType<typeof picture>>[]) {
  const chooser = page.waitForEvent('filechooser');
  await open();
  const notice = page.getByTestId('permission_notice').getByRole('button').first();
  await Promise.race([chooser, notice.tap().catch(() => {})]);
  await (await chooser).setFiles(files);
}

/** Sends a photo from the album, and returns it in the receiver's chat. */
async function sendPhoto({ page }: Phone, receiversList: Locator) {
  const openAlbum = () => page.getByRole('button', { name: '相册' }).tap();
  await choose(page, openAlbum, [await picture('photo.jpg', '#18b590')]);
  await page.getByText('完成 (1)').tap();
  await page.getByTestId('image_preview').getByText('发送').tap();
  const photo = receiversList.getByRole('button', { name: '图片' });
  await photo.locator(loadedImage).first().waitFor();
  return photo;
}

/**
 * Sends messages until a banner shows one of them, and returns the banner. No banners appear in the first seconds after
 * the start of the app, when it may show an ad.
 */
async function waitForBanner({ page }: Phone, from: Account, to: Account, text: string): Promise<Locator> {
  const banner = page.getByTestId('message_banner').filter({ hasText: text });
  const send = () => control('say', { from: from.userId, to: to.userId, text });
  const showsBanner = () => send().then(() => banner.isVisible());
  await expect.poll(showsBanner, { ...longTimeout, interval: 1000 }).toBe(true);
  return banner;
}

it('photos arrive in the order in which they were chosen', async () => {
  const { anns, bens, bensList } = await openTwoPhones();
  const { page } = anns;
  const files = [await picture('1.jpg', '#18b590'), await picture('2.jpg', '#b51890')];
  await choose(page, () => page.getByRole('button', { name: '相册' }).tap(), files);
  await page.getByText('完成 (2)').tap();
  const photos = bensList.getByRole('button', { name: '图片' });
  await photos.nth(1).locator(loadedImage).first().waitFor();
  const colours = await photos.evaluateAll((buttons) =>
    buttons.map((button) => {
      const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
      canvas.drawImage(button.querySelector('img')!, 0, 0, 1, 1);
      return canvas.getImageData(0, 0, 1, 1).data[0]! > 100 ? 'red' : 'green';
    }),
  );
  expect(colours).toEqual(['green', 'red']);
  await bens.screenshot('chat-media');
});

it('the receiver can play a voice message', async () => {
  const { anns, annsList, bensList } = await openTwoPhones();
  const { page } = anns;
  await page.getByRole('button', { name: '语音' }).tap();
  const hold = page.getByTestId('hold_to_talk');
  const { x, y } = (await hold.boundingBox())!;
  await page.mouse.move(x + 100, y + 10);
  await page.mouse.down();
  // The first time, the app explains why it needs the microphone.
  const notice = page.getByTestId('permission_notice').getByRole('button').first();
  await notice.waitFor();
  await page.mouse.up();
  await notice.tap();
  await notice.waitFor({ state: 'detached' });
  await page.mouse.move(x + 100, y + 10);
  await page.mouse.down();
  await page.getByTestId('voice_recording').getByText("2''").waitFor();
  await page.mouse.up();
  await bensList.getByRole('button', { name: /语音 \d''/ }).tap();
  await bensList.getByRole('button', { name: /语音 \d''/, pressed: true }).waitFor();
  await bensList.getByRole('button', { name: /语音 \d''/, pressed: false }).waitFor();
  await annsList.getByText('已读').waitFor();
});

it('the photo viewer can save a photo, and closes when the photo is recalled', async () => {
  const { anns, annsList, bens, bensList } = await openTwoPhones();
  await (await sendPhoto(anns, bensList)).tap();
  const viewer = bens.page.getByTestId('viewer');
  await viewer.waitFor();
  // A font that has failed to load must not stop the watermark from being drawn.
  await bens.page.evaluate(() => document.fonts.add(new FontFace('Inter', 'url("data:font/woff2,")')));
  await viewer.getByRole('button', { name: '保存图片' }).tap();
  await bens.page.getByText('保存成功').waitFor();
  await annsList.getByRole('button', { name: '图片' }).click({ button: 'right' });
  await anns.page.getByRole('menuitem', { name: '撤回' }).tap();
  await viewer.waitFor({ state: 'detached' });
});

it('a message stays unread while a photo or a post covers the chat', async () => {
  const { ann, ben, anns, annsList, bens, bensList } = await openTwoPhones();
  const sendWhileCovered = async (text: string) => {
    await waitForBanner(bens, ann, ben, text);
    await annsList.getByText('未读').waitFor();
  };
  await (await sendPhoto(anns, bensList)).tap();
  const viewer = bens.page.getByTestId('viewer');
  await viewer.waitFor();
  await sendWhileCovered('好看吗');
  await bens.page.goBack();
  await viewer.waitFor({ state: 'detached' });
  await annsList.getByText('已读').waitFor();

  await openLink(bens.page, `quonapp://post?id=${(await findPostWithPhotos(1)).postId}`);
  await bens.page.getByTestId('post_image').getByRole('heading', { name: '评论' }).waitFor();
  await sendWhileCovered('在看什么');
  // The user starts to swipe the post away and stops. That uncovers the chat only for a moment.
  await drag(bens.page, [60, 500], [160, 500], { restMs: 1000 });
  expect(await annsList.getByText('未读').isVisible()).toBe(true);
  await drag(bens.page, [60, 500], [300, 500]);
  await annsList.getByText('已读').waitFor();
});

it("a tap on a message banner doesn't discard a photo that was just taken", async () => {
  const { ann, ben, anns, bensList } = await openTwoPhones();
  const { page } = anns;
  await page.getByRole('button', { name: '拍照' }).tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await page.getByTestId('shutter').click();
  const taken = page.getByTestId('taken');
  await taken.waitFor();
  await (await waitForBanner(anns, ben, ann, '发来看看')).tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '取消' }).tap();
  await taken.getByText('确认').tap();
  await bensList.getByRole('button', { name: '图片' }).locator(loadedImage).first().waitFor();
});

it('a voice message can be recorded after the first request for the encoder has timed out', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page, errors } = await signedInPhone({ permissions: ['microphone'] }, ann);
  await page.clock.install();
  const encoder = /encodeVoice-.*\.js/;
  await page.route(encoder, () => {}, { times: 1 });
  await openChat(page, ben);
  const request = page.waitForRequest(encoder);
  await page.getByRole('button', { name: '语音' }).tap();
  await request;
  const hold = page.getByTestId('hold_to_talk');
  await hold.dispatchEvent('pointerdown', { button: 0, pointerId: 1 });
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await page.clock.fastForward(20_000);
  await page.mouse.move(180, (await hold.boundingBox())!.y + 10);
  await page.mouse.down();
  await page.getByTestId('voice_recording').getByText("1''").waitFor();
  await page.mouse.up();
  await page
    .getByRole('log')
    .getByRole('button', { name: /语音 \d''/ })
    .waitFor();
  errors.length = 0;
});

it('a voice recording that was interrupted by a call can be sent after a restart', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page, restart } = await signedInPhone({ permissions: ['microphone'] }, ann);
  await openChat(page, ben);
  await page.getByRole('button', { name: '语音' }).tap();
  const hold = page.getByTestId('hold_to_talk');
  await hold.dispatchEvent('pointerdown', { button: 0, pointerId: 1 });
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await page.mouse.move(180, (await hold.boundingBox())!.y + 10);
  await page.mouse.down();
  await page.getByTestId('voice_recording').getByText("1''").waitFor();
  await hold.dispatchEvent('pointercancel', { pointerId: 1 });
  const question = page.getByTestId('confirm_dialog').filter({ hasText: '语音' });
  await question.waitFor();
  await page.mouse.up();
  await restart();
  const list = await openChat(page, ben);
  await question.getByRole('button', { name: '发送' }).tap();
  const voice = list.getByRole('button', { name: /语音 \d''/ });
  await voice.tap();
  await list.getByRole('button', { name: /语音 \d''/, pressed: true }).waitFor();
});

it('the chat shows neither photos that are too large for the phone nor expired ones', async () => {
  const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: '本' })]);
  const { page, errors, restart } = await signedInPhone({}, ben);
  const photos = new Map([
    ['honest', await sharp({ create: { width: 600, height: 400, channels: 3, background: '#18b590' } })],
    ['huge', await sharp({ create: { width: 9000, height: 9000, channels: 3, background: '#b51890' } })],
  ]);
  for (const [name, photo] of photos) {
    const body = await photo.png().toBuffer();
    await page.context().route(new RegExp(`${name}\\.png`), (route) => route.fulfill({ body }));
    const image = { width: 600, height: 400, url: `https://cdn.quon.test/${name}.png?x-oss-process=none` };
    await control('say', { from: ann.userId, to: ben.userId, content: { type: 13, image } });
    await control('say', { from: ben.userId, to: ann.userId, text: name });
  }
  const list = await openChat(page, ann);
  const shown = list.getByRole('button', { name: '图片' });
  await shown.first().locator(loadedImage).first().waitFor();
  expect(await shown.last().locator(loadedImage).count()).toBe(0);

  await page.addInitScript(() => {
    const { now, parse } = Date;
    const days = 8 * 24 * 60 * 60 * 1000;
    Date.now = () => now() + days;
    // The app takes the server's time from the `Date` header, so move that, too.
    Date.parse = (date) => parse(date) + days;
  });
  await restart();
  await openChat(page, ann);
  await list.getByText('内容已过期').first().waitFor();
  expect(await shown.first().isDisabled()).toBe(true);
  errors.length = 0;
});

it('photos that are chosen offline are sent when the network returns', async () => {
  const { anns, annsList, bensList } = await openTwoPhones();
  const { page, errors } = anns;
  // Wait until the chat has prefetched the code that it needs offline.
  await page.waitForTimeout(2000);
  await page.context().setOffline(true);
  const files = [await picture('1.jpg', '#18b590'), await picture('2.jpg', '#b51890')];
  await choose(page, () => page.getByRole('button', { name: '相册' }).tap(), files);
  await page.getByText('完成 (2)').tap();
  await annsList.getByRole('button', { name: '图片' }).nth(1).waitFor();
  await page.waitForTimeout(4000);
  expect(await annsList.getByRole('button', { name: '重新发送消息' }).count()).toBe(0);
  await anns.screenshot('chat-waiting');
  await page.context().setOffline(false);
  await bensList.getByRole('button', { name: '图片' }).nth(1).locator(loadedImage).first().waitFor();
  errors.length = 0;
});

it('a snap can be viewed once, and not again after a restart', async () => {
  const { anns, annsList, bens, bensList, ann } = await openTwoPhones();
  const { page } = anns;
  await choose(page, () => page.getByRole('button', { name: '相册' }).tap(), [
    await picture('s.jpg', '#b51890'),
  ]);
  await page.getByText('完成 (1)').tap();
  const preview = page.getByTestId('image_preview');
  await preview.getByRole('checkbox').tap();
  await preview.getByText('发送').tap();

  await bensList.getByText('点击查看').tap();
  const viewer = bens.page.getByTestId('snap_viewer');
  await viewer.getByText('按住屏幕查看').waitFor();
  await bens.page.mouse.move(180, 400);
  await bens.page.mouse.down();
  await viewer.getByText('即将销毁').waitFor();
  // A second touch, such as the palm of the hand, doesn't end the view.
  await viewer.dispatchEvent('pointerdown', { pointerId: 9, isPrimary: false });
  await viewer.dispatchEvent('pointerup', { pointerId: 9, isPrimary: false });
  await viewer.getByText('即将销毁：2s').waitFor();
  await bens.page.mouse.up();
  await viewer.waitFor({ state: 'detached' });
  await bensList.getByText('已查看').waitFor();
  await annsList.getByText('已查看').waitFor();

  await bens.restart();
  const list = await openChat(bens.page, ann);
  await list.getByText('已查看').tap({ force: true });
  await bens.page.waitForTimeout(500);
  expect(await viewer.count()).toBe(0);
});

it('a photo swap shows both photos to both people once both are sent', async () => {
  const { ben, anns, annsList, bens, bensList } = await openTwoPhones();
  const offer = async () => {
    await anns.page.getByRole('button', { name: '更多' }).last().tap();
    await anns.page.getByTestId('function_panel').getByText('交换照片').tap();
  };
  await choose(anns.page, offer, [await picture('a.jpg', '#18b590')]);
  await anns.page.getByTestId('image_preview').getByText('发送').tap();
  await annsList.getByText('等待交换').waitFor();
  await bensList.getByText('点击交换').waitFor();
  // The user can't leave the chat during the request. Otherwise, the album would open over another page.
  await injectFault(ben, '/im.v1.Channel/PrepareImageExchange', { delay: 1500 });
  const answer = async () => {
    await bensList.getByText('点击交换').tap();
    await bens.page.goBack();
  };
  await choose(bens.page, answer, [await picture('b.jpg', '#b51890')]);
  await bens.page.getByTestId('image_preview').getByText('发送').tap();
  for (const list of [annsList, bensList]) {
    await list
      .getByText(/等待交换|点击交换/)
      .first()
      .waitFor({ state: 'detached' });
    const photos = list.locator('[data-picture]');
    await photos.nth(1).locator(loadedImage).first().waitFor();
    await photos.first().locator(loadedImage).first().waitFor();
  }
});

it("agreeing to an album request gives access, and shows on all of the user's devices", async () => {
  const { ann, ben, anns, annsList, bens, bensList } = await openTwoPhones();
  await control('say', {
    from: ben.userId,
    to: ann.userId,
    content: { type: 18, albumApply: { status: 0 } },
  });
  await injectFault(ann, '/user.v1.AlbumPermission/AddAllowedUser', { delay: 1500 });
  await annsList.getByText('同意').tap();
  // The user can't leave the chat during the request, and so can't come back and agree twice.
  await anns.page.goBack();
  await annsList.getByText('已同意').waitFor();
  await bensList.getByText('立即查看').tap();
  await bens.page.getByTestId('user_home').waitFor();
  await anns.screenshot('chat-album');

  const next = await signedInPhone({}, ann);
  await (await openChat(next.page, ben)).getByText('已同意').waitFor();
});

it('the members of a group receive all messages of the others', async () => {
  const people = await Promise.all(['安', '本', '陈'].map((nickname) => newUser({ nickname })));
  const members = people.map(({ userId }) => userId);
  const { id } = await control('group', { name: '周三夜跑', members });
  await control('say', { from: members[2], to: id, text: '八点老地方' });
  const phones = await Promise.all(people.slice(0, 2).map((person) => signedInPhone({}, person)));
  const lists = await Promise.all(
    phones.map(async ({ page }) => {
      await page.getByTestId('tab_chat').tap();
      await page.getByTestId('conversations').getByText('周三夜跑').tap();
      const list = page.getByRole('log');
      await list.getByText('八点老地方').waitFor();
      return list;
    }),
  );
  for (const [index, { page }] of phones.entries()) {
    await page.getByTestId('chat_text').tap();
    await page.keyboard.type(`我来 ${index}`);
    await page.keyboard.press('Enter');
  }
  for (const list of lists) for (const index of [0, 1]) await list.getByText(`我来 ${index}`).waitFor();
});
