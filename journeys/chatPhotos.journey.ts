/*
 * Checks how photos behave in a chat: their order, the viewer, read receipts, expiry, oversized
 * pictures and sending without a network. Photos come either from the album of a signed-in phone
 * or straight from the back end through `sendPhotoAs`, and the result is awaited in the message
 * list of the sender or receiver. Labels are mostly taken from the app's own Chinese texts, so a
 * changed wording there carries over to the locators. Where something must not happen, a test
 * first waits long enough for it to show, because checks such as `isVisible` and `count` look only
 * once.
 */
import type { Locator } from 'playwright-core';
import type { Sharp } from 'sharp';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { control, newUser } from './support/backEnd';
import { say } from './support/chatMessages';
import { choosePhotos, GREEN, RED, solidImage, waitForImage } from './support/chatPhotos';
import { drag } from './support/drag';
import { longTimeout } from './support/longTimeout';
import { openChat } from './support/openChat';
import { openLink } from './support/openLink';
import { openSharedChat } from './support/openSharedChat';
import type { Phone } from './support/phone';
import { findPostWithPhotos } from './support/posts';
import { signedInPhone } from './support/signIn';
import { waitForPrefetch } from './support/waitForPrefetch';

type Account = Awaited<ReturnType<typeof newUser>>;

/**
 * The locator covers all photos in the list. Narrow it with `first`, `last` or `nth` where there
 * are several, because an action such as a tap fails if more than one element matches.
 */
const photosIn = (list: Locator) => list.getByRole('button', { name: zh.image });

/** Sends a photo from the album, and returns the photo in `list` once it has loaded there. */
async function sendPhoto({ page }: Phone, list: Locator) {
  await choosePhotos(page, [GREEN]);
  await page.getByText(`${zh.done} (1)`).tap();
  await page.getByTestId('image_preview').getByText(zh.send).tap();
  // The photo is sent from `page`, but `list` may be on the receiver's phone. Waiting there also
  // shows that the photo was delivered.
  const photo = photosIn(list);
  await waitForImage(photo);
  return photo;
}

/**
 * Sends messages until a banner shows one of them, and returns the banner. The app shows no banners in its
 * first seconds, because an ad may cover the screen then.
 */
async function waitForBanner({ page }: Phone, from: Account, to: Account, text: string): Promise<Locator> {
  const banner = page.getByTestId('message_banner').filter({ hasText: text });
  // Looks for the banner right after sending, without waiting for it. A banner for an earlier
  // attempt counts as well, because the text is the same, so the chat may hold several copies.
  const showsBanner = () => say(from, to, text).then(() => banner.isVisible());
  await expect.poll(showsBanner, { ...longTimeout, interval: 1000 }).toBe(true);
  return banner;
}

it('photos arrive in the order in which they were chosen', async () => {
  const { annsPhone, bensPhone, bensList } = await openSharedChat();
  const { page } = annsPhone;
  await choosePhotos(page, [GREEN, RED]);
  await page.getByText(`${zh.done} (2)`).tap();
  const photos = photosIn(bensList);
  await waitForImage(photos.nth(1));
  // Runs in the browser and shrinks each photo to one pixel. A red value above 100 counts as red,
  // and anything else as green, so small losses from compression don't matter.
  const colors = await photos.evaluateAll((buttons) =>
    buttons.map((button) => {
      const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
      canvas.drawImage(button.querySelector('img')!, 0, 0, 1, 1);
      return canvas.getImageData(0, 0, 1, 1).data[0]! > 100 ? 'red' : 'green';
    }),
  );
  expect(colors).toEqual(['green', 'red']);
  await bensPhone.screenshot('chat-media');
});

it('the photo viewer can save a photo even if the font for the watermark can’t be loaded', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ann);
  const { page } = phone;
  const list = await openChat(page, ben);
  await (await sendPhoto(phone, list)).tap();
  // The face is only registered here. Its load is attempted, and fails, when something needs the
  // font, so this has to come before the photo is saved.
  await page.evaluate(() => document.fonts.add(new FontFace('Inter', 'url("data:font/woff2,")')));
  await page.getByTestId('viewer').getByRole('button', { name: zh.saveImage }).tap();
  await page.getByText(zh.saved).waitFor();
});

it('the photo viewer closes when the sender recalls the photo', async () => {
  const { annsPhone, annsList, bensPhone, bensList } = await openSharedChat();
  await (await sendPhoto(annsPhone, bensList)).tap();
  const viewer = bensPhone.page.getByTestId('viewer');
  // Without this wait, the check at the end could pass because the viewer had never opened.
  await viewer.waitFor();
  await photosIn(annsList).click({ button: 'right' });
  await annsPhone.page.getByRole('menuitem', { name: zh.recall }).tap();
  await viewer.waitFor({ state: 'detached' });
});

/** Checks that the sender's phone still shows the latest message as unread. */
async function expectUnread(sendersPhone: Phone, sendersList: Locator) {
  // If the receiver's app sent a read receipt by mistake, it would arrive within this time.
  await sendersPhone.page.waitForTimeout(1000);
  // Looks once instead of waiting, since a wait would accept a label that was there only at some
  // point during the pause.
  expect(await sendersList.getByText(zh.unread).isVisible()).toBe(true);
}

it('a message isn’t marked as read while a photo covers the chat', async () => {
  const { ann, ben, annsPhone, annsList, bensPhone, bensList } = await openSharedChat();
  await (await sendPhoto(annsPhone, bensList)).tap();
  const viewer = bensPhone.page.getByTestId('viewer');
  await viewer.waitFor();
  // The banner shows that Ben's phone has received the message, so a receipt could have been sent
  // from now on.
  await waitForBanner(bensPhone, ann, ben, '好看吗');
  await expectUnread(annsPhone, annsList);
  // Closes the viewer and uncovers the chat, after which the receipt is expected.
  await bensPhone.page.goBack();
  await viewer.waitFor({ state: 'detached' });
  await annsList.getByText(zh.seen).waitFor();
});

it('a message isn’t marked as read while a post covers the chat, even if the user drags it aside', async () => {
  const { ann, ben, annsPhone, annsList, bensPhone } = await openSharedChat();
  await openLink(bensPhone.page, `quonapp://post?id=${(await findPostWithPhotos(1)).postId}`);
  await bensPhone.page.getByTestId('post_image').getByRole('heading', { name: zh.comments }).waitFor();
  await waitForBanner(bensPhone, ann, ben, '在看什么');
  await expectUnread(annsPhone, annsList);
  // The user drags the post aside and lets it slide back. The chat below is visible only for a moment.
  await drag(bensPhone.page, [60, 500], [160, 500], { restMs: 1000 });
  await expectUnread(annsPhone, annsList);
  // Dragging by 240 pixels dismisses the post, while the 100 pixels of the earlier drag let it
  // slide back.
  await drag(bensPhone.page, [60, 500], [300, 500]);
  await annsList.getByText(zh.seen).waitFor();
});

it('a tap on a new-message banner asks for confirmation before discarding an unsent photo', async () => {
  const { ann, ben, annsPhone, bensList } = await openSharedChat({ permissions: ['camera', 'microphone'] });
  const { page } = annsPhone;
  await page.getByRole('button', { name: zh.takePhoto }).tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  await page.getByTestId('shutter').click();
  const taken = page.getByTestId('taken');
  await taken.waitFor();
  await (await waitForBanner(annsPhone, ben, ann, '发来看看')).tap();
  // Declining to discard must leave the photo in place, so that it can still be confirmed and
  // delivered.
  await page.getByTestId('confirm_dialog').getByRole('button', { name: zh.cancel }).tap();
  await taken.getByText(zh.confirm).tap();
  await waitForImage(photosIn(bensList));
});

/**
 * Sends a photo through the API. The message claims a size of 600 x 400 pixels, whatever the real size is.
 */
async function sendPhotoAs(sender: Account, receiver: Account, { page }: Phone, name: string, photo: Sharp) {
  const body = await photo.png().toBuffer();
  // The route must exist before the message does, or the app could ask for the photo too early. It
  // matches the name anywhere in the URL, so two photos in one test need different names, such as
  // `honest` and `huge`.
  await page.context().route(new RegExp(`${name}\\.png`), (route) => route.fulfill({ body }));
  const image = { width: 600, height: 400, url: `https://cdn.quon.test/${name}.png?x-oss-process=none` };
  await control('say', { from: sender.userId, to: receiver.userId, content: { type: 13, image } });
}

it('the chat doesn’t display a photo that has far more pixels than its message states', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ben);
  await sendPhotoAs(ann, ben, phone, 'honest', solidImage(GREEN));
  // The real size is 81 million pixels, over 300 times the 240,000 that the message states.
  await sendPhotoAs(ann, ben, phone, 'huge', solidImage(RED, { width: 9000, height: 9000 }));
  const photos = photosIn(await openChat(phone.page, ann));
  // Shows that an ordinary photo does load here, so the broken one next to it is due to its size.
  await waitForImage(photos.first());
  await photos.last().locator('[style*="image_broken"]').waitFor();
});

it('a photo in a chat is marked as expired when it is more than a week old', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const phone = await signedInPhone({}, ben);
  const { page, restart } = phone;
  await sendPhotoAs(ann, ben, phone, 'photo', solidImage(GREEN));
  const list = await openChat(page, ann);
  const photo = photosIn(list);
  await waitForImage(photo);

  // Takes effect with the next document, here after the restart. The photo is therefore first
  // loaded at the real time and then seen 8 days later.
  await page.addInitScript(() => {
    // The replacements below need the original functions, or they would call themselves without
    // end.
    const { now, parse } = Date;
    const days = 8 * 24 * 60 * 60 * 1000;
    Date.now = () => now() + days;
    // The app also parses the server's time from the `Date` header, so shift that time as well.
    Date.parse = (date) => parse(date) + days;
  });
  await restart();
  await openChat(page, ann);
  await list.getByText(zh.contentExpired).waitFor();
  expect(await photo.isDisabled()).toBe(true);
});

/** A message fails if all attempts to upload its photo fail. The attempts take four seconds. */
const FAILED_UPLOAD_MS = 5000;

it('photos that are chosen offline are sent when the network returns', async () => {
  const { annsPhone, annsList, bensList } = await openSharedChat();
  const { page } = annsPhone;
  // Code that isn't there yet can't be loaded without a network, so wait for both parts before
  // going offline.
  for (const code of ['/media-', '/pictureWorker-']) await waitForPrefetch(page, code);
  await page.context().setOffline(true);
  await choosePhotos(page, [GREEN, RED]);
  await page.getByText(`${zh.done} (2)`).tap();
  // The photos must be visible to the sender at once, although nothing can be uploaded yet.
  await photosIn(annsList).nth(1).waitFor();
  await page.waitForTimeout(FAILED_UPLOAD_MS);
  // By now the attempts would have run out if they had started offline. No button to resend means
  // that the messages are still waiting and haven't failed.
  expect(await annsList.getByRole('button', { name: zh.resendMessage }).count()).toBe(0);
  await annsPhone.screenshot('chat-waiting');
  await page.context().setOffline(false);
  // The network is back and nobody has tapped anything, so the app must have sent both photos by
  // itself.
  await waitForImage(photosIn(bensList).nth(1));
});
