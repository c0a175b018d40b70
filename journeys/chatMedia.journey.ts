/*
 * Drives a chat app end to end in a browser and checks what happens to photos, voice messages,
 * snaps, photo swaps and album requests. A journey signs in one or more phones, acts through a
 * page, and then waits for the effect in a message list, often that of the other person. The
 * helpers before the journeys chain the steps that recur, so `openVoiceInput` has to run before
 * `recordVoice`, which leaves the mouse button down for the caller to release. Calls to `control`
 * and `injectFault` act on the back end directly, for messages that no app sends and for slow
 * requests. Locators are looked up anew on each use, so one that was made before a restart still
 * works after it.
 */
import type { Locator, Page } from 'playwright-core';
import sharp, { type Sharp } from 'sharp';
import { expect, it } from 'vitest';
import { control, injectFault, newUser } from './support/backEnd';
import { drag } from './support/drag';
import { loadedImage } from './support/expectVisible';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { openLink } from './support/openLink';
import { openSharedChat } from './support/openSharedChat';
import type { Phone } from './support/phone';
import { findPostWithPhotos } from './support/posts';
import { signedInPhone } from './support/signIn';

/**
 * Follows whatever `newUser` resolves to, so the helpers accept its accounts without a second
 * definition.
 */
type Account = Awaited<ReturnType<typeof newUser>>;

/** Two phones that can record, with the same chat open on both. */
const openTwoPhones = () => openSharedChat({ permissions: ['microphone', 'camera'] });

/**
 * The red channel tells the two colours apart: it is 0x18, or 24, in GREEN and 0xb5, or 181, in
 * RED. Keep that gap if you change them, because the test of the photo order depends on it.
 */
const GREEN = '#18b590';
const RED = '#b51890';

/**
 * Returns a pipeline that isn't encoded yet, so callers pick the format: JPEG for the album, PNG
 * for photos served by a route. The default size equals the one that `sendPhotoAs` states in its
 * messages.
 */
const solidImage = (background: string, size = { width: 600, height: 400 }) =>
  sharp({ create: { ...size, channels: 3, background } });

/** Chooses pictures of these colours in the album that `openAlbum` opens. */
async function choosePictures(page: Page, openAlbum: () => Promise<void>, colours: string[]) {
  // Encoding starts here for all pictures at once. The index gives each file a distinct name, such
  // as `0.jpg` and `1.jpg`.
  const files = colours.map(async (colour, index) => ({
    name: `${index}.jpg`,
    mimeType: 'image/jpeg',
    buffer: await solidImage(colour).jpeg().toBuffer(),
  }));
  // Start to listen before the album opens, or the event could be missed. Awaiting it here would
  // block forever, since nothing has opened the chooser yet.
  const chooser = page.waitForEvent('filechooser');
  await openAlbum();
  // The app may show a permission notice before the chooser. If the chooser comes first, the tap
  // stays pending, and `catch` keeps its later failure from becoming an unhandled rejection. If
  // the notice comes first, the tap ends the race and the next line waits for the chooser.
  const notice = page.getByTestId('permission_notice').getByRole('button').first();
  await Promise.race([chooser, notice.tap().catch(() => {})]);
  // `Promise.all` keeps the order of `colours`, even if a later picture is encoded sooner.
  await (await chooser).setFiles(await Promise.all(files));
}

/**
 * Returns a function instead of tapping, so that `choosePictures` can listen for the chooser
 * first.
 */
const openAlbumOf = (page: Page) => () => page.getByRole('button', { name: '相册' }).tap();

const photosIn = (list: Locator) => list.getByRole('button', { name: '图片' });
const untilLoaded = (photo: Locator) => photo.locator(loadedImage).first().waitFor();

/** Sends a photo from the album, and returns it as soon as `list` shows it. */
async function sendPhoto({ page }: Phone, list: Locator) {
  await choosePictures(page, openAlbumOf(page), [GREEN]);
  await page.getByText('完成 (1)').tap();
  await page.getByTestId('image_preview').getByText('发送').tap();
  // `list` may belong to another phone than `page`, in which case the wait also covers delivery.
  // The locator isn't narrowed to one photo, so a tap on the result needs a list with exactly one.
  const photo = photosIn(list);
  await untilLoaded(photo);
  return photo;
}

/** Switches from text to voice messages, and accepts that the app needs the microphone. */
async function openVoiceInput(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: '语音' }).tap();
  const holdToTalk = page.getByTestId('hold_to_talk');
  const accept = page.getByTestId('permission_notice').getByRole('button').first();
  // Pressing the button brings up the notice. The press is released before the tap on the notice,
  // so that the two gestures don't overlap.
  await holdToTalk.hover();
  await page.mouse.down();
  await accept.waitFor();
  await page.mouse.up();
  await accept.tap();
  // The notice must be gone before `recordVoice` presses the same button, or it could take the
  // press.
  await accept.waitFor({ state: 'detached' });
  return holdToTalk;
}

/** Holds the button until the app has recorded for this long. Release it with `page.mouse.up()`. */
async function recordVoice(page: Page, holdToTalk: Locator, seconds: number) {
  // The mouse presses wherever it was last moved, so put it 10 pixels below the top edge of the
  // button first. `boundingBox` gives null for a button that isn't visible, so the voice input has
  // to be open by now.
  await page.mouse.move(180, (await holdToTalk.boundingBox())!.y + 10);
  await page.mouse.down();
  await page.getByTestId('voice_recording').getByText(`${seconds}''`).waitFor();
}

/**
 * Matches a length of one digit, such as `语音 2''`. Without `pressed`, the message matches whether
 * it is playing or not.
 */
const voiceMessageIn = (list: Locator, state: { pressed?: boolean } = {}) =>
  list.getByRole('button', { name: /语音 \d''/, ...state });

/**
 * Sends messages until a banner shows one of them, and returns the banner. No banners appear in the first
 * seconds after the start of the app, when it may show an ad.
 */
async function waitForBanner({ page }: Phone, from: Account, to: Account, text: string): Promise<Locator> {
  const banner = page.getByTestId('message_banner').filter({ hasText: text });
  const send = () => control('say', { from: from.userId, to: to.userId, text });
  // `isVisible` answers at once instead of waiting, so a banner may be noticed only on a later
  // attempt. That still counts, because all attempts send the same text. The chat can therefore
  // end up with several copies of it.
  const showsBanner = () => send().then(() => banner.isVisible());
  await expect.poll(showsBanner, { ...longTimeout, interval: 1000 }).toBe(true);
  return banner;
}

it('photos arrive in the order in which they were chosen', async () => {
  const { annsPhone, bensPhone, bensList } = await openTwoPhones();
  const { page } = annsPhone;
  await choosePictures(page, openAlbumOf(page), [GREEN, RED]);
  await page.getByText('完成 (2)').tap();
  const photos = photosIn(bensList);
  // Indexes start at 0, so this is the second photo.
  await untilLoaded(photos.nth(1));
  // The callback runs in the browser and can't use variables of the test. It shrinks each photo to
  // a single pixel, which is enough for a picture of one colour.
  const colours = await photos.evaluateAll((buttons) =>
    buttons.map((button) => {
      const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
      canvas.drawImage(button.querySelector('img')!, 0, 0, 1, 1);
      // JPEG doesn't keep colours exactly, so compare with a limit between the two red values:
      // about 24 stays below 100, and about 181 is above it.
      return canvas.getImageData(0, 0, 1, 1).data[0]! > 100 ? 'red' : 'green';
    }),
  );
  expect(colours).toEqual(['green', 'red']);
  await bensPhone.screenshot('chat-media');
});

it('the receiver can play a voice message', async () => {
  const { annsPhone, annsList, bensList } = await openTwoPhones();
  const { page } = annsPhone;
  await recordVoice(page, await openVoiceInput(page), 2);
  await page.mouse.up();
  await voiceMessageIn(bensList).tap();
  // Wait for the pressed state first. The button isn't pressed before playback either, so waiting
  // only for the end would succeed even if nothing had played.
  await voiceMessageIn(bensList, { pressed: true }).waitFor();
  await voiceMessageIn(bensList, { pressed: false }).waitFor();
  await annsList.getByText('已读').waitFor();
});

it('the photo viewer can save a photo, even if the font of its watermark has failed to load', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  const list = await openChat(page, ben);
  await (await sendPhoto(phone, list)).tap();
  // Adding a font face doesn't load it. The load is attempted when something needs the font, and
  // fails because the URL holds no font. Do this before the tap on the save button.
  await page.evaluate(() => document.fonts.add(new FontFace('Inter', 'url("data:font/woff2,")')));
  await page.getByTestId('viewer').getByRole('button', { name: '保存图片' }).tap();
  await page.getByText('保存成功').waitFor();
});

it('the photo viewer closes when the sender recalls the photo', async () => {
  const { annsPhone, annsList, bensPhone, bensList } = await openTwoPhones();
  // Ann sends the photo, but the returned locator is in Ben's list, so the tap opens the viewer on
  // his phone.
  await (await sendPhoto(annsPhone, bensList)).tap();
  const viewer = bensPhone.page.getByTestId('viewer');
  // The viewer has to be open before the recall. Otherwise, the wait for it to disappear could
  // succeed without it ever having opened.
  await viewer.waitFor();
  await photosIn(annsList).click({ button: 'right' });
  await annsPhone.page.getByRole('menuitem', { name: '撤回' }).tap();
  await viewer.waitFor({ state: 'detached' });
});

it('a message stays unread while a photo or a post covers the chat', async () => {
  const { ann, ben, annsPhone, annsList, bensPhone, bensList } = await openTwoPhones();
  // The banner proves that the message has reached Ben's phone. Only then does the unread label on
  // Ann's phone say something about the covered chat.
  const sendWhileCovered = async (text: string) => {
    await waitForBanner(bensPhone, ann, ben, text);
    await annsList.getByText('未读').waitFor();
  };
  await (await sendPhoto(annsPhone, bensList)).tap();
  const viewer = bensPhone.page.getByTestId('viewer');
  await viewer.waitFor();
  await sendWhileCovered('好看吗');
  // Going back closes only the viewer. The chat under it is visible again, and now the message has
  // to become read.
  await bensPhone.page.goBack();
  await viewer.waitFor({ state: 'detached' });
  await annsList.getByText('已读').waitFor();

  await openLink(bensPhone.page, `quonapp://post?id=${(await findPostWithPhotos(1)).postId}`);
  await bensPhone.page.getByTestId('post_image').getByRole('heading', { name: '评论' }).waitFor();
  await sendWhileCovered('在看什么');
  // The user starts to swipe the post away and stops. That uncovers the chat only for a moment.
  await drag(bensPhone.page, [60, 500], [160, 500], { restMs: 1000 });
  expect(await annsList.getByText('未读').isVisible()).toBe(true);
  // This swipe covers 240 pixels, from 60 to 300, and dismisses the post. The one before covered
  // only 100 and left it open.
  await drag(bensPhone.page, [60, 500], [300, 500]);
  await annsList.getByText('已读').waitFor();
});

it("a tap on a message banner doesn't discard a photo that was just taken", async () => {
  const { ann, ben, annsPhone, bensList } = await openTwoPhones();
  const { page } = annsPhone;
  await page.getByRole('button', { name: '拍照' }).tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await page.getByTestId('shutter').click();
  const taken = page.getByTestId('taken');
  await taken.waitFor();
  await (await waitForBanner(annsPhone, ben, ann, '发来看看')).tap();
  // Cancelling keeps the camera open with the photo, so it can still be confirmed and sent below.
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '取消' }).tap();
  await taken.getByText('确认').tap();
  await untilLoaded(photosIn(bensList));
});

it('a voice message can be recorded after the first request for the encoder has timed out', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page, errors } = await signedInPhone({ permissions: ['microphone'] }, ann);
  // Takes control of the page's timers, which `fastForward` needs later.
  await page.clock.install();
  const encoder = /encodeVoice-.*\.js/;
  // A handler that neither answers nor continues the request leaves it hanging. `times: 1` limits
  // that to the first request, so a second attempt gets through.
  await page.route(encoder, () => {}, { times: 1 });
  const list = await openChat(page, ben);
  // Listen before the voice input opens, because the request may be made while it does.
  const request = page.waitForRequest(encoder);
  const holdToTalk = await openVoiceInput(page);
  await request;
  // Lets 20 seconds pass for the page without a real wait. The request must have started by then,
  // or its timeout wouldn't be among the timers that run out.
  await page.clock.fastForward(20_000);
  await recordVoice(page, holdToTalk, 1);
  await page.mouse.up();
  await voiceMessageIn(list).waitFor();
  // Discards the errors collected so far, since this test provokes a failure on purpose. Setting
  // the length empties the phone's own array, which a new array wouldn't do.
  errors.length = 0;
});

it('a voice recording that was interrupted by a call can be sent after a restart', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page, restart } = await signedInPhone({ permissions: ['microphone'] }, ann);
  await openChat(page, ben);
  const holdToTalk = await openVoiceInput(page);
  await recordVoice(page, holdToTalk, 1);
  // Simulates the interruption: the browser cancels a pointer when the system takes over. The
  // mouse button is still down at this point.
  await holdToTalk.dispatchEvent('pointercancel', { pointerId: 1 });
  const question = page.getByTestId('confirm_dialog').filter({ hasText: '语音' });
  await question.waitFor();
  await page.mouse.up();
  // The question is left unanswered, so the app has to keep the recording across the restart and
  // ask again.
  await restart();
  const list = await openChat(page, ben);
  await question.getByRole('button', { name: '发送' }).tap();
  await voiceMessageIn(list).tap();
  await voiceMessageIn(list, { pressed: true }).waitFor();
});

/** Sends a photo without an app. The message says that the photo is 600 x 400, whatever its real size is. */
async function sendPhotoAs(sender: Account, receiver: Account, { page }: Phone, name: string, photo: Sharp) {
  const body = await photo.png().toBuffer();
  // Register the route before the message is sent, so that the app's first request for the photo
  // is already answered. The pattern looks for the name anywhere in the URL, so use distinct names
  // within a test.
  await page.context().route(new RegExp(`${name}\\.png`), (route) => route.fulfill({ body }));
  const image = { width: 600, height: 400, url: `https://cdn.quon.test/${name}.png?x-oss-process=none` };
  await control('say', { from: sender.userId, to: receiver.userId, content: { type: 13, image } });
}

it("a chat doesn't load a photo that is larger than its message says", async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ben);
  await sendPhotoAs(ann, ben, phone, 'honest', solidImage(GREEN));
  // This photo has 81 million pixels, while its message implies 240,000.
  await sendPhotoAs(ann, ben, phone, 'huge', solidImage(RED, { width: 9000, height: 9000 }));
  const photos = photosIn(await openChat(phone.page, ann));
  // The honest photo serves as a comparison: once it has loaded, photos are known to load in this
  // chat.
  await untilLoaded(photos.first());
  expect(await photos.last().locator(loadedImage).count()).toBe(0);
  phone.errors.length = 0;
});

it('a chat shows that a photo has expired after 8 days', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ben);
  const { page, errors, restart } = phone;
  await sendPhotoAs(ann, ben, phone, 'photo', solidImage(GREEN));
  const list = await openChat(page, ann);
  const photo = photosIn(list);
  await untilLoaded(photo);

  // An init script runs only in documents that load later, so the open page keeps the real time
  // until the restart.
  await page.addInitScript(() => {
    // Keep the original functions. If the replacements called `Date.now` and `Date.parse` by name,
    // they would call themselves without end.
    const { now, parse } = Date;
    const days = 8 * 24 * 60 * 60 * 1000;
    Date.now = () => now() + days;
    // The app takes the server's time from the `Date` header, so move that, too.
    Date.parse = (date) => parse(date) + days;
  });
  await restart();
  await openChat(page, ann);
  await list.getByText('内容已过期').waitFor();
  // The expired photo remains in the list as a button, but can't be opened.
  expect(await photo.isDisabled()).toBe(true);
  errors.length = 0;
});

it('photos that are chosen offline are sent when the network returns', async () => {
  const { annsPhone, annsList, bensList } = await openTwoPhones();
  const { page, errors } = annsPhone;
  // Wait until the chat has prefetched the code that it needs offline.
  await page.waitForTimeout(2000);
  await page.context().setOffline(true);
  await choosePictures(page, openAlbumOf(page), [GREEN, RED]);
  await page.getByText('完成 (2)').tap();
  // Both photos have to appear in the sender's own list while the network is still off.
  await photosIn(annsList).nth(1).waitFor();
  // Gives a failure time to show. The count below doesn't wait, so without this pause it could be
  // 0 too early.
  await page.waitForTimeout(4000);
  expect(await annsList.getByRole('button', { name: '重新发送消息' }).count()).toBe(0);
  await annsPhone.screenshot('chat-waiting');
  await page.context().setOffline(false);
  await untilLoaded(photosIn(bensList).nth(1));
  errors.length = 0;
});

it('a snap can be viewed once, and not again after a restart', async () => {
  const { annsPhone, annsList, bensPhone, bensList, ann } = await openTwoPhones();
  const { page } = annsPhone;
  await choosePictures(page, openAlbumOf(page), [RED]);
  await page.getByText('完成 (1)').tap();
  const preview = page.getByTestId('image_preview');
  // The checkbox turns the photo into a snap, which Ben's list offers for viewing instead of
  // showing the picture.
  await preview.getByRole('checkbox').tap();
  await preview.getByText('发送').tap();

  await bensList.getByText('点击查看').tap();
  const viewer = bensPhone.page.getByTestId('snap_viewer');
  await viewer.getByText('按住屏幕查看').waitFor();
  await bensPhone.page.mouse.move(180, 400);
  // The picture is shown only while the screen is held, so the button stays down until the
  // countdown has been checked.
  await bensPhone.page.mouse.down();
  await viewer.getByText('即将销毁').waitFor();
  // A second touch, such as the palm of the hand, doesn't end the view.
  await viewer.dispatchEvent('pointerdown', { pointerId: 9, isPrimary: false });
  await viewer.dispatchEvent('pointerup', { pointerId: 9, isPrimary: false });
  // The countdown has to go on after the second touch has ended, which shows that the first one
  // still holds the view.
  await viewer.getByText('即将销毁：2s').waitFor();
  await bensPhone.page.mouse.up();
  await viewer.waitFor({ state: 'detached' });
  await bensList.getByText('已查看').waitFor();
  await annsList.getByText('已查看').waitFor();

  await bensPhone.restart();
  const list = await openChat(bensPhone.page, ann);
  // `force` skips the checks that an element can take a tap, because a viewed snap may no longer
  // react. The pause below gives a viewer time to open by mistake.
  await list.getByText('已查看').tap({ force: true });
  await bensPhone.page.waitForTimeout(500);
  expect(await viewer.count()).toBe(0);
});

it('a photo swap shows both photos to both people once both are sent', async () => {
  const { ben, annsPhone, annsList, bensPhone, bensList } = await openTwoPhones();
  // Passed to `choosePictures` in place of the album button, since the offer opens the album, too.
  const offer = async () => {
    await annsPhone.page.getByRole('button', { name: '更多' }).last().tap();
    await annsPhone.page.getByTestId('function_panel').getByText('交换照片').tap();
  };
  await choosePictures(annsPhone.page, offer, [GREEN]);
  await annsPhone.page.getByTestId('image_preview').getByText('发送').tap();
  await annsList.getByText('等待交换').waitFor();
  await bensList.getByText('点击交换').waitFor();
  // The user can't leave the chat during the request. Otherwise, the album would open over another page.
  await injectFault(ben, '/im.v1.Channel/PrepareImageExchange', { delay: 1500 });
  // Goes back while the delayed request is still running. If that left the chat, the messages and
  // the preview awaited below wouldn't appear.
  const answer = async () => {
    await bensList.getByText('点击交换').tap();
    await bensPhone.page.goBack();
  };
  await choosePictures(bensPhone.page, answer, [RED]);
  await bensPhone.page.getByTestId('image_preview').getByText('发送').tap();
  // On both phones, neither label may remain: `first()` is detached only when nothing matches any
  // more. Then two pictures must have loaded.
  for (const list of [annsList, bensList]) {
    await list
      .getByText(/等待交换|点击交换/)
      .first()
      .waitFor({ state: 'detached' });
    const photos = list.locator('[data-picture]');
    await untilLoaded(photos.first());
    await untilLoaded(photos.nth(1));
  }
});

it("agreeing to an album request gives access, and shows on all of the user's devices", async () => {
  const { ann, ben, annsPhone, annsList, bensPhone, bensList } = await openTwoPhones();
  // The request is created at the back end, so the test needs only Ann's phone to answer it.
  await control('say', {
    from: ben.userId,
    to: ann.userId,
    content: { type: 18, albumApply: { status: 0 } },
  });
  await injectFault(ann, '/user.v1.AlbumPermission/AddAllowedUser', { delay: 1500 });
  await annsList.getByText('同意').tap();
  // The user can't leave the chat during the request, and so can't come back and agree twice.
  await annsPhone.page.goBack();
  await annsList.getByText('已同意').waitFor();
  await bensList.getByText('立即查看').tap();
  await bensPhone.page.getByTestId('user_home').waitFor();
  await annsPhone.screenshot('chat-album');

  // A new sign-in to the same account can't rely on what the first phone remembers, so the answer
  // must come from the server.
  const next = await signedInPhone({}, ann);
  await (await openChat(next.page, ben)).getByText('已同意').waitFor();
});

it('the members of a group receive all messages of the others', async () => {
  const people = await Promise.all(['安', '本', '陈'].map((nickname) => newUser({ nickname })));
  const members = people.map(({ userId }) => userId);
  const { id } = await control('group', { name: '周三夜跑', members });
  // The third member has no phone and writes before the others sign in, so their apps must load
  // this message as history.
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
  // The index makes each message distinct: the first phone sends `我来 0`, the second `我来 1`.
  for (const [index, { page }] of phones.entries()) {
    await page.getByTestId('chat_text').tap();
    await page.keyboard.type(`我来 ${index}`);
    await page.keyboard.press('Enter');
  }
  // Makes four checks, since each of the two phones must show its own message and the other's.
  for (const list of lists) for (const index of [0, 1]) await list.getByText(`我来 ${index}`).waitFor();
});
