/*
 * Walks through what a visitor or owner can do around a user's page: share a private album, look
 * at photos, follow, block, set an alias and pass on the link. Most tests create their own
 * accounts, sign in a phone for one of them and open the page with openHome. What another person
 * or another phone would do goes straight to the gateway with that account's token, without a
 * second browser. Results are read from the screen or, where the server's state matters, from a
 * visitor's view of the profile or a further call to the gateway.
 */
import { createClient } from '@connectrpc/connect';
import type { Page } from 'playwright-core';
import { expect, inject, it } from 'vitest';
import { Channel, User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { AlbumPermission, User } from '@/api/schema/gen/user/v1/user_pb';
import zh from '@/app/texts/zh.json';
import { control, gateway, newUser } from './support/backEnd';
import { choosePicture } from './support/choosePicture';
import { drag, moveFingers } from './support/drag';
import { newVisitor } from './support/newVisitor';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';
import { untilStill } from './support/untilStill';
import { waitForUserPage } from './support/waitForUserPage';

/** The first demo account, whose profile has an avatar. */
const DEMO_USER_ID = 1001;

/**
 * Resolves once the user's page is ready. Callers search within the returned page, because
 * dialogs, sheets and the viewer are looked up separately on the whole page.
 */
async function openHome(page: Page, userId: number) {
  await openLink(page, `quonapp://user?id=${userId}`);
  return waitForUserPage(page);
}

it('a private album can be shared with another user and locked again', async () => {
  const account = await newUser({ nickname: '小满' });
  const visitor = await newVisitor('南风');
  const { page } = await signedInPhone({}, account);
  await openLink(page, '/me_edit_profile');
  await page.getByRole('button', { name: zh.privateAlbum }).tap();
  const album = page.getByTestId('edit_album');
  await album.getByRole('button', { name: zh.chooseFromAlbum }).first().tap();
  await page.getByTestId('photo_source').getByText(zh.chooseFromAlbum).tap();
  await choosePicture(page, { width: 900, height: 900 });
  await page.getByTestId('image_preview').getByText(zh.done).tap();
  // The upload may still be running when the preview closes, so the test polls until the visitor's
  // view counts one photo. The visitor has no access to the album yet at this point, but the count
  // is already visible.
  await expect.poll(async () => (await visitor.viewProfile(account.userId)).privateAlbum.length).toBe(1);

  const home = await openHome(page, visitor.userId);
  // The menu is opened anew for each choice. If the sheet from the previous choice hasn't left the
  // page yet, `last()` picks the newer one.
  const chooseFromMenu = async (label: string) => {
    await home.getByRole('button', { name: zh.more }).tap();
    await page.getByTestId('share_sheet').last().getByText(label).tap();
  };
  // Asks from the visitor's side, so the value comes from the server and not from what the owner's
  // phone believes.
  const hasAccess = async () => (await visitor.viewProfile(account.userId)).albumPermission;
  await chooseFromMenu(zh.giveAlbumAccess);
  await expect.poll(hasAccess).toBe(true);
  await chooseFromMenu(zh.endAlbumAccess);
  await expect.poll(hasAccess).toBe(false);
});

it('an open private photo closes when its owner stops sharing the album', async () => {
  const [owner, guest] = await Promise.all([newUser(), newUser()]);
  const options = { headers: { Authorization: `Bearer ${owner.token}` } };
  const albums = createClient(AlbumPermission, gateway());
  // Points the album at a seed photo directly, which spares this test the upload through the
  // editor. The owner's token decides whose album is changed.
  await createClient(User, gateway()).updateAlbum({ privateAlbum: ['seed/photos/dahlia.jpg'] }, options);
  await albums.addAllowedUser({ allowedUserId: guest.userId }, options);
  const { page } = await signedInPhone({}, guest);
  await control('say', { from: owner.userId, to: guest.userId, text: '给你看' });
  // The unread count proves that news from the owner reaches this phone. The test needs that
  // later, when the phone has to learn of the lost permission without any action by the guest.
  await page.getByTestId('tab_chat').getByText('1').waitFor();
  const home = await openHome(page, owner.userId);
  await home.getByTestId('album').getByRole('button').tap();
  await page.getByTestId('viewer').waitFor();
  // Nothing is tapped on the guest's phone from here on, so the viewer has to close by itself and
  // the album behind it has to lock as well.
  await albums.deleteAllowedUser({ allowedUserId: guest.userId }, options);
  await page.getByTestId('viewer').waitFor({ state: 'detached' });
  await home.locator('[data-testid="album"] [data-locked="true"]').waitFor();
});

it('a swipe doesn’t close a full-screen photo while its menu opens or closes', async () => {
  const { page } = await signedInPhone();
  const home = await openHome(page, DEMO_USER_ID);
  await home.getByRole('button', { name: zh.avatar }).tap();
  const viewer = page.getByTestId('viewer');
  await viewer.waitFor();
  await untilStill(page);
  const longPressMs = 700;
  // One unbroken touch: the finger is held for 700 milliseconds, which opens the menu, and then
  // moves up 200 pixels. That movement must not count as a swipe on the photo underneath.
  await drag(page, [187, 400], [187, 200], { holdMs: longPressMs });
  const menu = page.getByTestId('action_sheet');
  await menu.waitFor();
  // A viewer that was wrongly closing could still be in the page during its animation, so it's
  // counted only after everything has come to rest.
  await untilStill(page);
  expect(await viewer.count()).toBe(1);

  const { y } = (await menu.boundingBox())!;
  // The finger starts 10 pixels below the top edge of the menu. Halfway through the drag, the step
  // back begins to close the menu, so the rest of the movement happens over a menu that is
  // disappearing.
  await drag(page, [187, y + 10], [187, 800], { halfway: () => page.goBack() });
  await menu.waitFor({ state: 'detached' });
  await untilStill(page);
  expect(await viewer.count()).toBe(1);
});

it('tapping a photo on a user’s page opens a gallery of all photos in the same post', async () => {
  // A post can have up to nine photos, so the 40 photos are spread over several posts.
  const { author } = await newPost('今天的风很轻', 40);
  const { page } = await signedInPhone();
  const home = await openHome(page, author.userId);
  await home.getByTestId('his_posts').waitFor();
  // Scrolls the page's own scrolling element, since the window itself isn't what moves. `evaluate`
  // fails if the page contains more than one such element.
  await home.locator('[data-scroller]').evaluate((view) => view.scrollTo(0, view.scrollHeight));
  // The last photos are rendered only after the scroll. Until then, `last()` returns another photo.
  await untilStill(page);
  await home.getByRole('button', { name: zh.image }).last().tap();
  // The text 9/9 checks two things at once: the gallery holds all nine photos of the post, and it
  // opens at the photo that was tapped instead of at the first.
  await page.getByTestId('viewer').getByText('9/9').waitFor();
});

it('a followed user is marked as followed on both the profile and the page with their posts', async () => {
  const { postId, author } = await newPost('今天的风很轻');
  // A new account follows nobody, so the mark can only come from the tap in this test.
  const { page } = await signedInPhone({}, await newUser());
  const home = await openHome(page, author.userId);
  await home.getByTestId('follow').tap();
  await home.getByText(zh.following).waitFor();
  await home.getByTestId('his_posts').tap();
  const posts = page.getByTestId('user_post');
  await posts.getByTestId(`list_post_${postId}`).waitFor();
  await posts.getByText(zh.following).waitFor();
});

it('a blocked user’s profile offers an unblock button instead of the follow button', async () => {
  const blocked = await newUser({ nickname: '南风' });
  const { page } = await signedInPhone({}, await newUser());
  const home = await openHome(page, blocked.userId);
  await home.getByRole('button', { name: zh.more }).tap();
  await page.getByTestId('share_sheet').getByText(zh.block).tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: zh.confirm }).tap();
  await home.getByText(zh.youBlockedHim).waitFor();
  // `count()` answers at once, so the check has to come after the notice about the block has
  // appeared. Before that, the page may still show its old buttons.
  expect(await home.getByTestId('follow').count()).toBe(0);
  await home.getByText(zh.unblock).tap();
  // Without `exact`, any longer label that contains the same word would match too.
  await home.getByTestId('follow').getByText(zh.follow, { exact: true }).waitFor();
});

it('a pinch gesture doesn’t zoom a user’s page or its cover picture', async () => {
  const { page, screenshot } = await signedInPhone();
  const home = await openHome(page, (await newUser({ nickname: '南风' })).userId);
  // One finger stays at (100, 650) while the other goes from (140, 640) to (290, 440). Their
  // distance grows from about 41 to about 283 pixels, which would clearly zoom a page that allows
  // it.
  const spreadFingers = () =>
    moveFingers(
      page,
      (progress) => [
        [100, 650],
        [140 + 150 * progress, 640 - 200 * progress],
      ],
      // The fingers rest before they are lifted. Otherwise the page keeps scrolling, and the next tap only
      // stops it.
      { restMs: 120 },
    );
  // The scale of the visual viewport is the browser's own pinch zoom, and 1 means that the page
  // isn't zoomed.
  const zoom = () => page.evaluate(() => visualViewport!.scale);
  const betweenTitleBarButtons = [187, 20] as const;
  // This tap opens the cover picture. It has to miss the buttons of the title bar, which would
  // react instead.
  await page.touchscreen.tap(...betweenTitleBarButtons);
  const closeCover = home.getByRole('button', { name: zh.cancel });
  await closeCover.waitFor();
  await spreadFingers();
  expect(await zoom()).toBe(1);

  await closeCover.tap();
  await spreadFingers();
  expect(await zoom()).toBe(1);
  await screenshot('user-home');
});

it('the invisible back button over an open cover picture can’t get the focus, and a tap on it closes the picture', async () => {
  const { page } = await signedInPhone();
  const home = await openHome(page, (await newUser({ nickname: '南风' })).userId);
  const back = home.getByLabel(zh.back);
  // Measured before the picture opens, while the button is still visible in its usual place. The
  // tap further down needs this position.
  const { x, y, width, height } = (await back.boundingBox())!;
  await home.getByRole('button', { name: zh.profileBackground }).press('Enter');
  const closeCover = home.getByRole('button', { name: zh.cancel });
  await closeCover.focus();
  // The focus starts on the picture's close button, so one press of Tab shows where the keyboard
  // goes next.
  await page.keyboard.press('Tab');
  expect(await back.evaluate((button) => button === document.activeElement)).toBe(false);

  // A tap at coordinates hits whatever lies on top there, like a real finger. A tap through the
  // locator would first insist that the button itself can receive it.
  await page.touchscreen.tap(x + width / 2, y + height / 2);
  await closeCover.waitFor({ state: 'detached' });
  // The follow button shows that the tap closed just the picture and didn't also leave the user's
  // page.
  await home.getByTestId('follow').waitFor();
});

it('a long press on a picture of a user’s page doesn’t open the browser’s menu', async () => {
  const { page } = await signedInPhone();
  const home = await openHome(page, (await newUser({ nickname: '南风' })).userId);
  // `dispatchEvent` returns false when a handler has cancelled the event, and that is what keeps
  // the browser's menu closed. The event must be cancelable for this, and it bubbles so that a
  // handler on a parent element can catch it.
  const opensContextMenu = (picture: Element) =>
    picture.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  expect(await home.locator('img').first().evaluate(opensContextMenu)).toBe(false);
});

it('the alias editor shows and removes an alias that was set on another phone', async () => {
  const account = await newUser({ nickname: '小满' });
  const { userId } = await newUser({ nickname: '南风' });
  const headers = { Authorization: `Bearer ${account.token}` };
  const channelId = `quon-${userId}`;
  // Set before the phone signs in and without its help, as another phone of the same account would
  // do.
  await createClient(ImUser, gateway()).setRemark({ toUid: channelId, remark: '攀岩的南风' }, { headers });
  const { page } = await signedInPhone({}, account);
  const home = await openHome(page, userId);
  await home.getByRole('button', { name: zh.more }).tap();
  await page.getByTestId('share_sheet').getByText(zh.alias).tap();
  const alias = page.getByTestId('chat_alias');
  // Polled, because the field may still be empty when the editor appears and receive the alias a
  // moment later.
  await expect.poll(() => alias.getByRole('textbox').inputValue()).toBe('攀岩的南风');
  await alias.getByRole('button', { name: zh.deleteIt }).tap();
  await alias.getByText(zh.save).tap();
  await alias.waitFor({ state: 'detached' });
  // Reads the alias back from the server, since an empty field on the phone wouldn't prove that
  // the alias was removed there.
  const { remark } = await createClient(Channel, gateway()).getInfo(
    { channelId, channelType: 1 },
    { headers },
  );
  expect(remark).toBe('');
});

it('the copied link to a profile leads to a web page that opens the profile in the app', async () => {
  const account = await newUser({ nickname: '小满' });
  const { userId } = await newUser({ nickname: '南风' });
  // Without these permissions, the test couldn't read the clipboard from within the page.
  const { page } = await signedInPhone({ permissions: ['clipboard-read', 'clipboard-write'] }, account);
  const home = await openHome(page, userId);
  await home.getByRole('button', { name: zh.more }).tap();
  await page.getByTestId('share_sheet').getByText(zh.copyLink).tap();
  await page.getByTestId('share_sheet').waitFor({ state: 'detached' });
  const copied = await page.evaluate(() => navigator.clipboard.readText());
  // Keeps just the path, such as /user/1234, because the page is fetched from the test's own
  // server and not from the host in the link.
  const [path] = /\/user\/\d+/.exec(copied)!;
  const website = await (await fetch(`${inject('storeAddress')}/www${path}`)).text();
  await page.goBack();
  // The old page has to be gone first. Otherwise the last check would find it and pass even if the
  // link opened nothing.
  await home.waitFor({ state: 'detached' });
  // The app link ends at the next double quote of the HTML.
  await openLink(page, /quonapp:[^"]+/.exec(website)![0]);
  await page.getByTestId('user_home').getByText('南风').first().waitFor();
});

it('a share sheet that was opened without a network can share the link when the network returns', async () => {
  const { userId } = await newUser();
  const { page } = await signedInPhone();
  const home = await openHome(page, userId);
  // Cut before the sheet opens, so that the sheet can't load anything in advance.
  await page.context().setOffline(true);
  await home.getByRole('button', { name: zh.more }).tap();
  const copyLink = page.getByTestId('share_sheet').getByRole('button', { name: zh.copyLink });
  await copyLink.tap();
  await page.getByText(zh.serviceUnavailable).waitFor();
  expect(await copyLink.getAttribute('data-dimmed')).toBe('true');
  await page.context().setOffline(false);
  // The sheet stays open all the time, so the button has to recover by itself once the network is
  // back.
  await expect.poll(() => copyLink.getAttribute('data-dimmed')).toBe('false');
});
