import { createClient } from '@connectrpc/connect';
import type { Locator, Page } from 'playwright-core';
import { expect, inject, it } from 'vitest';
import { Channel, User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { AlbumPermission, Mbti, User } from '@/api/schema/gen/user/v1/user_pb';
import { control, gateway, newUser } from './support/backEnd';
import { choosePicture } from './support/choosePicture';
import { drag, moveFingers } from './support/drag';
import { expectVisible } from './support/expectVisible';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';
import { untilStill } from './support/untilStill';

/** Creates another user, who views profiles through the API. */
async function newVisitor(nickname: string) {
  const { userId, token } = await newUser({ nickname });
  const headers = { Authorization: `Bearer ${token}` };
  const user = createClient(User, gateway());
  return { userId, viewProfile: (sourceId: number) => user.getHomepage({ sourceId }, { headers }) };
}

async function openHome(page: Page, userId: number) {
  await openLink(page, `quonapp://user?id=${userId}`);
  const home = page.getByTestId('user_home').last();
  await home.getByTestId('follow').waitFor();
  return home;
}

/** Drags a wheel down by a number of rows, or up if it's negative. */
async function dragWheel(wheel: Locator, rows: number) {
  const { x, y, height } = (await wheel.boundingBox())!;
  const middle = y + height / 2;
  await drag(wheel.page(), [x + 20, middle], [x + 20, middle + rows * 37], { steps: 24, restMs: 120 });
}

/** Opens the profile editor of a new user. */
async function openEditor() {
  const account = await newUser({ nickname: 'Wei Jie' });
  const { page, screenshot } = await signedInPhone({}, account);
  await openLink(page, '/me_edit_profile');
  const editor = page.getByTestId('edit_profile');
  return {
    page,
    screenshot,
    editor,
    field: (name: string) => editor.getByRole('button', { name }),
    closePicker: () => page.getByTestId('picker').getByText('完成').tap(),
    /** Saves the profile and returns what another user sees. */
    async save() {
      await editor.getByRole('button', { name: '保存' }).tap();
      await editor.waitFor({ state: 'detached' });
      const visitor = await newVisitor('南风');
      return visitor.viewProfile(account.userId);
    },
  };
}

it('the profile editor removes all spaces from a new nickname', async () => {
  const { page, field, save } = await openEditor();
  await field('昵称').tap();
  const nicknamePage = page.getByTestId('edit_name');
  const nickname = nicknamePage.getByRole('textbox');
  // New nicknames can't contain spaces. The user must still be able to edit an old one that does.
  await nickname.press('x');
  expect(await nickname.inputValue()).toContain('x');
  await nickname.fill(' 小 满的\t周末 ');
  await nicknamePage.getByText('完成').tap();
  expect(await save()).toMatchObject({ nickname: '小满的周末' });
});

it('the profile editor asks before it discards unsaved changes', async () => {
  const { page, editor, field, save } = await openEditor();
  const cancelDiscard = () => page.getByTestId('confirm_dialog').getByText('取消').tap();
  await field('简介').tap();
  const bioPage = page.getByTestId('edit_intro');
  await bioPage.getByRole('textbox').fill('周末去山里走走 #徒步 ');
  await page.goBack();
  await cancelDiscard();
  await bioPage.getByText('完成').tap();
  await bioPage.waitFor({ state: 'detached' });

  await page.goBack();
  await cancelDiscard();
  await editor.waitFor();
  expect(await save()).toMatchObject({ intro: '周末去山里走走 #徒步 ' });
});

it('the birthday picker stays on day 31 when the month wheel scrolls past February', async () => {
  const { page, field, closePicker } = await openEditor();
  await field('生日').tap();
  const month = page.getByRole('spinbutton', { name: '月' });
  const day = page.getByRole('spinbutton', { name: '日' });
  await month.press('Home');
  await expect.poll(() => month.getAttribute('aria-valuenow')).toBe('1');
  await day.press('End');
  await expect.poll(() => day.getAttribute('aria-valuenow')).toBe('31');
  // The second drag passes February on its way from January to March.
  await dragWheel(month, 4);
  await dragWheel(month, -2);
  await expect.poll(() => month.getAttribute('aria-valuenow')).toBe('3');
  await closePicker();
  await field('1999-03-31').waitFor();
});

it('the height, MBTI type, home and languages that a user picks appear on the public profile', async () => {
  const { page, field, closePicker, save, screenshot } = await openEditor();
  await field('身高').tap();
  const wheel = page.getByRole('spinbutton');
  await wheel.press('End');
  await expect.poll(() => wheel.getAttribute('aria-valuenow')).toBe('220');
  await closePicker();

  await field('MBTI').tap();
  await page.getByRole('radio', { name: '内向' }).tap();
  await page.getByText('我是 ISTJ').tap();

  await field('居住地').tap();
  for (const name of ['中国', '浙江', '杭州']) {
    await page.getByTestId('choose_region').last().getByRole('button', { name, exact: true }).tap();
  }

  await field('语言').tap();
  const search = page.getByPlaceholder('搜索语言');
  await search.fill('日语');
  // The Search key closes the keyboard.
  await search.press('Enter');
  expect(await search.evaluate((field) => field === document.activeElement)).toBe(false);
  const japanese = page.getByTestId('language_picker').getByRole('button', { name: '日语' });
  await japanese.dblclick({ position: { x: 40, y: 34 } });
  await page.goBack();
  await field('日语').waitFor();
  await screenshot('profile-edited');
  expect(await save()).toMatchObject({ height: 220, mbti: Mbti.ISTJ, district: '杭州', language: [88] });
});

it('a private album can be shared with another user and locked again', async () => {
  const account = await newUser({ nickname: '小满' });
  const visitor = await newVisitor('南风');
  const { page } = await signedInPhone({}, account);
  await openLink(page, '/me_edit_profile');
  await page.getByRole('button', { name: '隐私相册' }).tap();
  const album = page.getByTestId('edit_album');
  await album.getByRole('button', { name: '从相册选择' }).first().tap();
  await page.getByTestId('photo_source').getByText('从相册选择').tap();
  await choosePicture(page, { width: 900, height: 900 });
  await page.getByTestId('image_preview').getByText('完成').tap();
  await expect.poll(async () => (await visitor.viewProfile(account.userId)).privateAlbum.length).toBe(1);

  const home = await openHome(page, visitor.userId);
  const chooseFromMenu = async (label: string) => {
    await home.getByRole('button', { name: '更多' }).tap();
    await page.getByTestId('share_sheet').last().getByText(label).tap();
  };
  const hasAccess = async () => (await visitor.viewProfile(account.userId)).albumPermission;
  await chooseFromMenu('开放相册');
  await expect.poll(hasAccess).toBe(true);
  await chooseFromMenu('关闭相册');
  await expect.poll(hasAccess).toBe(false);
});

it('an open private photo closes when its owner stops sharing the album', async () => {
  const [owner, guest] = await Promise.all([newUser(), newUser()]);
  const options = { headers: { Authorization: `Bearer ${owner.token}` } };
  const albums = createClient(AlbumPermission, gateway());
  await createClient(User, gateway()).updateAlbum({ privateAlbum: ['seed/photos/dahlia.jpg'] }, options);
  await albums.addAllowedUser({ allowedUserId: guest.userId }, options);
  const { page } = await signedInPhone({}, guest);
  await control('say', { from: owner.userId, to: guest.userId, text: '给你看' });
  await page.getByTestId('tab_chat').getByText('1').waitFor();
  const home = await openHome(page, owner.userId);
  await home.getByTestId('album').getByRole('button').tap();
  await page.getByTestId('viewer').waitFor();
  await albums.deleteAllowedUser({ allowedUserId: guest.userId }, options);
  await page.getByTestId('viewer').waitFor({ state: 'detached' });
  await home.locator('[data-testid="album"] [data-locked="true"]').waitFor();
});

it('a swipe doesn’t close a full-screen photo while its menu opens or closes', async () => {
  const { page } = await signedInPhone();
  const home = await openHome(page, 1001);
  await home.getByRole('button', { name: '头像' }).tap();
  const viewer = page.getByTestId('viewer');
  await viewer.waitFor();
  await untilStill(page);
  const longPressMs = 700;
  await drag(page, [187, 400], [187, 200], { holdMs: longPressMs });
  const menu = page.getByTestId('action_sheet');
  await menu.waitFor();
  await untilStill(page);
  expect(await viewer.count()).toBe(1);

  const { y } = (await menu.boundingBox())!;
  await drag(page, [187, y + 10], [187, 800], { halfway: () => page.goBack() });
  await menu.waitFor({ state: 'detached' });
  await untilStill(page);
  expect(await viewer.count()).toBe(1);
});

it('tapping a photo on a user’s page opens a gallery of all photos in the same post', async () => {
  // The 40 photos are spread over posts with nine photos each, so the oldest post has only four.
  const { author } = await newPost('今天的风很轻', 40);
  const { page } = await signedInPhone();
  const home = await openHome(page, author.userId);
  await home.getByTestId('his_posts').waitFor();
  await home.locator('[data-scroller]').evaluate((view) => view.scrollTo(0, view.scrollHeight));
  // The last photos are rendered only after the scroll.
  const lastPhoto = home.getByRole('button', { name: '图片' }).last();
  await expectVisible(lastPhoto);
  await lastPhoto.tap();
  await page.getByTestId('viewer').getByText('4/4').waitFor();
});

it('a followed user is marked as followed on both the profile and the page with their posts', async () => {
  const { postId, author } = await newPost('今天的风很轻');
  const { page } = await signedInPhone({}, await newUser());
  const home = await openHome(page, author.userId);
  await home.getByTestId('follow').tap();
  await home.getByText('已关注').waitFor();
  await home.getByTestId('his_posts').tap();
  const posts = page.getByTestId('user_post');
  await posts.getByTestId(`list_post_${postId}`).waitFor();
  await posts.getByText('已关注').waitFor();
});

it('a blocked user’s profile offers an unblock button instead of the follow button', async () => {
  const blocked = await newUser({ nickname: '南风' });
  const { page } = await signedInPhone({}, await newUser());
  const home = await openHome(page, blocked.userId);
  await home.getByRole('button', { name: '更多' }).tap();
  await page.getByTestId('share_sheet').getByText('拉黑').tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '确认' }).tap();
  await home.getByText('对方已被你拉黑').waitFor();
  expect(await home.getByTestId('follow').count()).toBe(0);
  await home.getByText('解除拉黑').tap();
  await home.getByTestId('follow').getByText('关注', { exact: true }).waitFor();
});

it('a pinch gesture doesn’t zoom a user’s page or its cover picture', async () => {
  const { page, screenshot } = await signedInPhone();
  const home = await openHome(page, (await newUser({ nickname: '南风' })).userId);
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
  const zoom = () => page.evaluate(() => visualViewport!.scale);
  const betweenTitleBarButtons = [187, 20] as const;
  await page.touchscreen.tap(...betweenTitleBarButtons);
  const closeCover = home.getByRole('button', { name: '取消' });
  await closeCover.waitFor();
  await spreadFingers();
  expect(await zoom()).toBe(1);

  await closeCover.tap();
  await spreadFingers();
  expect(await zoom()).toBe(1);
  await screenshot('user-home');
});

it('a long press on a picture of a user’s page doesn’t open the browser’s menu', async () => {
  const { page } = await signedInPhone();
  const home = await openHome(page, (await newUser({ nickname: '南风' })).userId);
  const opensContextMenu = (picture: Element) =>
    picture.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  expect(await home.locator('img').first().evaluate(opensContextMenu)).toBe(false);
});

it('the alias editor shows and removes an alias that was set on another phone', async () => {
  const account = await newUser({ nickname: '小满' });
  const { userId } = await newUser({ nickname: '南风' });
  const headers = { Authorization: `Bearer ${account.token}` };
  const channelId = `quon-${userId}`;
  await createClient(ImUser, gateway()).setRemark({ toUid: channelId, remark: '攀岩的南风' }, { headers });
  const { page } = await signedInPhone({}, account);
  const home = await openHome(page, userId);
  await home.getByRole('button', { name: '更多' }).tap();
  await page.getByTestId('share_sheet').getByText('备注').tap();
  const alias = page.getByTestId('chat_alias');
  await expect.poll(() => alias.getByRole('textbox').inputValue()).toBe('攀岩的南风');
  await alias.getByRole('button', { name: '删除' }).tap();
  await alias.getByText('保存').tap();
  await alias.waitFor({ state: 'detached' });
  const { remark } = await createClient(Channel, gateway()).getInfo(
    { channelId, channelType: 1 },
    { headers },
  );
  expect(remark).toBe('');
});

it('the copied link to a profile leads to a web page that opens the profile in the app', async () => {
  const account = await newUser({ nickname: '小满' });
  const { userId } = await newUser({ nickname: '南风' });
  const { page } = await signedInPhone({ permissions: ['clipboard-read', 'clipboard-write'] }, account);
  const home = await openHome(page, userId);
  await home.getByRole('button', { name: '更多' }).tap();
  await page.getByTestId('share_sheet').getByText('复制链接').tap();
  await page.getByTestId('share_sheet').waitFor({ state: 'detached' });
  const copied = await page.evaluate(() => navigator.clipboard.readText());
  const [path] = /\/user\/\d+/.exec(copied)!;
  const website = await (await fetch(`${inject('storeAddress')}/www${path}`)).text();
  await page.goBack();
  await home.waitFor({ state: 'detached' });
  await openLink(page, /quonapp:[^"]+/.exec(website)![0]);
  await page.getByTestId('user_home').getByText('南风').first().waitFor();
});
