/*
 * Drives one or two signed-in phones through voice messages, snaps, photo swaps and private album
 * requests, and checks what each side of the chat shows. The helpers bring a chat to the state a
 * test starts from and hand back its locators. Several of them work on the page's one mouse and
 * may return while it is still pressed, so the caller has to release it. Locators are looked up
 * again at each use, which is why some made before a restart still work after it. Delayed
 * responses and a controlled clock hold the app in moments that would otherwise pass too quickly.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { control, injectFault, newUser } from './support/backEnd';
import { choosePhotos, GREEN, RED, waitForImage } from './support/chatPhotos';
import { loadedImage } from './support/expectVisible';
import { openChat } from './support/openChat';
import { openSharedChat } from './support/openSharedChat';
import { signedInPhone } from './support/signIn';

/** Switches from text to voice messages, and confirms the notice about the microphone permission. */
async function openVoiceInput(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: zh.voice }).tap();
  const holdToTalk = page.getByTestId('hold_to_talk');
  const accept = page.getByTestId('permission_notice').getByRole('button').first();
  // The press brings up the notice, so the button stays held until the notice shows. It is
  // released before the tap, so that the mouse isn't still down when the next recording starts.
  await holdToTalk.hover();
  await page.mouse.down();
  await accept.waitFor();
  await page.mouse.up();
  await accept.tap();
  // The notice has to be gone before the return. `recordVoice` presses at bare coordinates, and
  // Playwright doesn't check there whether something covers the button.
  await accept.waitFor({ state: 'detached' });
  return holdToTalk;
}

/** Holds the button until the recording is this long. Release it with `page.mouse.up()`. */
async function recordVoice(page: Page, holdToTalk: Locator, seconds: number) {
  // The press lands 10 pixels below the top edge of the button. `boundingBox` gives null for an
  // invisible element, so the button must already be on screen.
  await page.mouse.move(180, (await holdToTalk.boundingBox())!.y + 10);
  await page.mouse.down();
  await page.getByTestId('voice_recording').getByText(`${seconds}''`).waitFor();
}

/**
 * Matches lengths of one digit only: the label, a space, then for example 2''. A recording of 12
 * seconds would not be found. Without `pressed`, a button matches whether or not it is playing.
 */
const voiceMessageIn = (list: Locator, state: { pressed?: boolean } = {}) =>
  list.getByRole('button', { name: new RegExp(`${zh.voice} \\d''`), ...state });

it('the receiver can play a voice message', async () => {
  const { annsPhone, annsList, bensList } = await openSharedChat({ permissions: ['microphone'] });
  const { page } = annsPhone;
  await recordVoice(page, await openVoiceInput(page), 2);
  await page.mouse.up();
  await voiceMessageIn(bensList).tap();
  // The button is also unpressed before the tap, so the wait for the pressed state must come
  // first. Only then does the unpressed state mean that playback has ended.
  await voiceMessageIn(bensList, { pressed: true }).waitFor();
  await voiceMessageIn(bensList, { pressed: false }).waitFor();
  await annsList.getByText(zh.seen).waitFor();
});

it('a voice message can be recorded even if the first download of the audio encoder times out', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page } = await signedInPhone({ permissions: ['microphone'] }, ann);
  await page.clock.install();
  const encoder = /encodeVoice-.*\.js/;
  // The handler never answers, so the first download hangs. With `times: 1` the next attempt
  // reaches the server as usual.
  await page.route(encoder, () => {}, { times: 1 });
  const list = await openChat(page, ben);
  // Start listening before the voice input opens, or the request could be missed. It must also be
  // under way before the clock jumps, so that its timeout is already running and the 20 seconds
  // count towards it.
  const request = page.waitForRequest(encoder);
  const holdToTalk = await openVoiceInput(page);
  await request;
  await page.clock.fastForward(20_000);
  await recordVoice(page, holdToTalk, 1);
  await page.mouse.up();
  await voiceMessageIn(list).waitFor();
});

it('a voice recording that was interrupted by a call can be sent after a restart', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page, restart } = await signedInPhone({ permissions: ['microphone'] }, ann);
  await openChat(page, ben);
  const holdToTalk = await openVoiceInput(page);
  await recordVoice(page, holdToTalk, 1);
  // Only the event is simulated here; the mouse itself remains down until the question has
  // appeared. This shows that the question comes from the cancelled pointer and not from a normal
  // release.
  await holdToTalk.dispatchEvent('pointercancel', { pointerId: 1 });
  const question = page.getByTestId('confirm_dialog').filter({ hasText: zh.voice });
  await question.waitFor();
  await page.mouse.up();
  // The question is still unanswered at this point. The same locator finds it again after the
  // restart.
  await restart();
  const list = await openChat(page, ben);
  await question.getByRole('button', { name: zh.send }).tap();
  await voiceMessageIn(list).tap();
  await voiceMessageIn(list, { pressed: true }).waitFor();
});

it('a voice recording stops when the button loses the focus while a key holds it', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page } = await signedInPhone({ permissions: ['microphone'] }, ann);
  await openChat(page, ben);
  const holdToTalk = await openVoiceInput(page);
  await holdToTalk.focus();
  await page.keyboard.down('Space');
  // The recording must be running before the focus moves away. The key is never released, so only
  // the blur can end the recording.
  await page.getByTestId('voice_recording').getByText("1''").waitFor();
  await holdToTalk.blur();
  await page.getByTestId('confirm_dialog').filter({ hasText: zh.voice }).waitFor();
});

/** Sends a snap from Ann to Ben, who opens it and keeps pressing it. */
async function pressSnap() {
  const chat = await openSharedChat();
  const { page: annsPage } = chat.annsPhone;
  await choosePhotos(annsPage, [RED]);
  await annsPage.getByText(`${zh.done} (1)`).tap();
  const preview = annsPage.getByTestId('image_preview');
  // Tick the box before sending, because Ben's side then waits for the text of a snap.
  await preview.getByRole('checkbox').tap();
  await preview.getByText(zh.send).tap();

  const { page: bensPage } = chat.bensPhone;
  await chat.bensList.getByText(zh.snapTapToView).tap();
  const viewer = bensPage.getByTestId('snap_viewer');
  await viewer.getByText(zh.snapHoldToView).waitFor();
  // Waits until the page has slid in, because the page ignores earlier touches.
  await viewer.hover();
  await bensPage.mouse.down();
  // Any single digit will do, so the helper doesn't depend on how far the countdown has got. The
  // mouse is still down on return, which keeps the snap open for the test.
  await viewer.getByText(new RegExp(zh.snapExpiresIn.replace('@x', '\\d'))).waitFor();
  return { ...chat, viewer };
}

it('a snap stays open when the palm of the hand touches the screen, too', async () => {
  const { viewer } = await pressSnap();
  // An id of its own and `isPrimary: false` make this a second touch beside the mouse that still
  // holds the snap.
  const palm = { pointerId: 9, isPrimary: false };
  await viewer.dispatchEvent('pointerdown', palm);
  await viewer.dispatchEvent('pointerup', palm);
  // The countdown started at 5 seconds. It continues only while the snap is open.
  await viewer.getByText(zh.snapExpiresIn.replace('@x', '2')).waitFor();
});

it('a snap can be viewed only once, even after a restart', async () => {
  const { annsList, bensPhone, bensList, ann, viewer } = await pressSnap();
  await bensPhone.page.mouse.up();
  await viewer.waitFor({ state: 'detached' });
  await bensList.getByText(zh.snapSeen).waitFor();
  await annsList.getByText(zh.snapSeen).waitFor();

  await bensPhone.restart();
  const list = await openChat(bensPhone.page, ann);
  // With `force`, Playwright skips its checks on the element and sends the tap even if the text
  // doesn't take touches.
  await list.getByText(zh.snapSeen).tap({ force: true });
  // If the snap opened again, it would appear within this time.
  await bensPhone.page.waitForTimeout(500);
  expect(await viewer.count()).toBe(0);
});

const swappedPhotosIn = (list: Locator) => list.locator('[data-picture]');

/** Opens a chat in which Ann has offered Ben to swap photos. */
async function openChatWithSwapOffer() {
  const chat = await openSharedChat();
  const { annsPhone, annsList, bensList } = chat;
  const offer = async () => {
    await annsPhone.page.getByRole('button', { name: zh.more }).last().tap();
    await annsPhone.page.getByTestId('function_panel').getByText(zh.photoSwap).tap();
  };
  await choosePhotos(annsPhone.page, [GREEN], offer);
  await annsPhone.page.getByTestId('image_preview').getByText(zh.send).tap();
  await annsList.getByText(zh.photoSwapPending).waitFor();
  await bensList.getByText(zh.photoSwapTap).waitFor();
  return chat;
}

it('a photo swap reveals the photos only after both users have sent theirs', async () => {
  const { annsList, bensPhone, bensList } = await openChatWithSwapOffer();
  await choosePhotos(bensPhone.page, [RED], () => bensList.getByText(zh.photoSwapTap).tap());
  // Ben has chosen his photo but not sent it, so no picture may have loaded yet. The count is
  // taken at once, without waiting.
  expect(await swappedPhotosIn(bensList).locator(loadedImage).count()).toBe(0);
  await bensPhone.page.getByTestId('image_preview').getByText(zh.send).tap();
  for (const list of [annsList, bensList]) {
    // Either text may be present in a list. Waiting for the first match of both to detach means
    // that neither is left, and `first` avoids an error if there are several matches.
    await list
      .getByText(zh.photoSwapPending)
      .or(list.getByText(zh.photoSwapTap))
      .first()
      .waitFor({ state: 'detached' });
    await waitForImage(swappedPhotosIn(list).first());
    await waitForImage(swappedPhotosIn(list).nth(1));
  }
});

it('a user who accepts a photo swap can’t leave the chat before the album opens', async () => {
  const { ben, bensPhone, bensList } = await openChatWithSwapOffer();
  // The album opens after this response. If the user could leave, it would open over another page.
  await injectFault(ben, '/im.v1.Channel/PrepareImageExchange', { delay: 1500 });
  // Goes back right after the tap, while the delayed response is still 1.5 seconds away.
  const answer = async () => {
    await bensList.getByText(zh.photoSwapTap).tap();
    await bensPhone.page.goBack();
  };
  await choosePhotos(bensPhone.page, [RED], answer);
  await bensPhone.page.getByTestId('image_preview').getByText(zh.send).tap();
  await waitForImage(swappedPhotosIn(bensList).first());
});

/** Opens a chat in which Ben has asked to see Ann's private album. */
async function openChatWithAlbumRequest() {
  const chat = await openSharedChat();
  const { ann, ben } = chat;
  // Sent through the back end in Ben's name, so his phone needs no steps of its own.
  await control('say', {
    from: ben.userId,
    to: ann.userId,
    content: { type: 18, albumApply: { status: 0 } },
  });
  return chat;
}

it('a user who asks to see a private album can open it after the owner agrees', async () => {
  const { annsPhone, annsList, bensPhone, bensList } = await openChatWithAlbumRequest();
  await annsList.getByText(zh.agree).tap();
  await bensList.getByText(zh.viewAlbumNow).tap();
  await bensPhone.page.getByTestId('user_home').waitFor();
  await annsPhone.screenshot('chat-album');
});

it('the owner of a private album can agree to a request only once, even if they try to leave', async () => {
  const { ann, ben, annsPhone, annsList } = await openChatWithAlbumRequest();
  await injectFault(ann, '/user.v1.AlbumPermission/AddAllowedUser', { delay: 1500 });
  await annsList.getByText(zh.agree).tap();
  // Try to leave during the request. That must fail, because the user could come back and agree twice.
  await annsPhone.page.goBack();
  await annsList.getByText(zh.agreed).waitFor();

  // A second sign-in shows that the agreement is stored beyond the state of the first phone's
  // page.
  const next = await signedInPhone({}, ann);
  await (await openChat(next.page, ben)).getByText(zh.agreed).waitFor();
});
