import { createClient } from '@connectrpc/connect';
import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, inject, it } from 'vitest';
import { Channel, User as ImUser } from '@/api/schema/gen/im/v1/im_pb';
import { AlbumPermission, Mbti, User } from '@/api/schema/gen/user/v1/user_pb';
import { control, gateway, newUser } from './support/backEnd';
import { drag, moveFingers } from './support/drag';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

/** Creates another user, who sees profiles through the server's API. */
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

it('an edited profile is shown to others, and the editor asks before it discards unsaved changes', async () => {
  const account = await newUser({ nickname: 'Wei Jie' });
  const { page, screenshot } = await signedInPhone({}, account);
  await openLink(page, '/me_edit_profile');
  const editor = page.getByTestId('edit_profile');
  const field = (name: string) => editor.getByRole('button', { name });
  await field('昵称').tap();
  const nickname = page.getByTestId('edit_name');
  const name = nickname.getByRole('textbox');
  // New nicknames can't contain spaces. The user must still be able to edit an old one that does.
  await name.press('x');
  expect(await name.inputValue()).toContain('x');
  await name.fill(' 小 满的\t周末 ');
  await nickname.getByText('完成').tap();

  await field('简介').tap();
  await page.getByTestId('edit_intro').getByRole('textbox').fill('周末去山里走走 #徒步 ');
  await page.goBack();
  await page.getByTestId('confirm_dialog').getByText('取消').tap();
  await page.getByTestId('edit_intro').getByText('完成').tap();

  await field('身高').tap();
  const wheel = page.getByRole('spinbutton');
  await wheel.press('End');
  await expect.poll(() => wheel.getAttribute('aria-valuenow')).toBe('220');
  await page.getByTestId('picker').getByText('完成').tap();

  await field('生日').tap();
  const [month, day] = ['月', '日'].map((name) => page.getByRole('spinbutton', { name }));
  await month!.press('Home');
  await expect.poll(() => month!.getAttribute('aria-valuenow')).toBe('1');
  await day!.press('End');
  await expect.poll(() => day!.getAttribute('aria-valuenow')).toBe('31');
  // The day must still be 31 after the wheel was dragged past its first row and then slowly over February.
  await dragWheel(month!, 4);
  await dragWheel(month!, -2);
  await expect.poll(() => month!.getAttribute('aria-valuenow')).toBe('3');
  await page.getByTestId('picker').getByText('完成').tap();
  await field('1999-03-31').waitFor();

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
  await page
    .getByTestId('language_picker')
    .getByRole('button', { name: '日语' })
    .dblclick({ position: { x: 40, y: 34 } });
  await page.goBack();
  await field('日语').waitFor();

  await page.goBack();
  await page.getByTestId('confirm_dialog').getByText('取消').tap();
  await screenshot('profile-edited');
  await editor.getByRole('button', { name: '保存' }).tap();
  await editor.waitFor({ state: 'detached' });
  const visitor = await newVisitor('南风');
  expect(await visitor.viewProfile(account.userId)).toMatchObject({
    nickname: '小满的周末',
    intro: '周末去山里走走 #徒步 ',
    height: 220,
    mbti: Mbti.ISTJ,
    district: '杭州',
    language: [88],
  });
});

it('the owner of a private album can give another user access, and end it again', async () => {
  const account = await newUser({ nickname: '小满' });
  const visitor = await newVisitor('南风');
  const { page } = await signedInPhone({}, account);
  await openLink(page, '/me_edit_profile');
  await page.getByRole('button', { name: '隐私相册' }).tap();
  const album = page.getByTestId('edit_album');
  await album.getByRole('button', { name: '从相册选择' }).first().tap();
  const chooser = page.waitForEvent('filechooser');
  await page.getByTestId('photo_source').getByText('从相册选择').tap();
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  const photo = sharp({ create: { width: 900, height: 900, channels: 3, background: '#2681ff' } });
  await (await chooser).setFiles({
    name: 'a.png',
    mimeType: 'image/png',
    buffer: await photo.png().toBuffer(),
  });
  await page.getByTestId('image_preview').getByText('完成').tap();
  await expect.poll(async () => (await visitor.viewProfile(account.userId)).privateAlbum.length).toBe(1);

  const home = await openHome(page, visitor.userId);
  const toggle = async (label: string) => {
    await home.getByRole('button', { name: '更多' }).tap();
    await page.getByTestId('share_sheet').last().getByText(label).tap();
  };
  await toggle('开放相册');
  await expect.poll(async () => (await visitor.viewProfile(account.userId)).albumPermission).toBe(true);
  await toggle('关闭相册');
  await expect.poll(async () => (await visitor.viewProfile(account.userId)).albumPermission).toBe(false);
});

it('an open private photo closes when its owner ends the access', async () => {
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

it('a photo stays open if the finger keeps moving while a menu opens or closes over it', async () => {
  const { page } = await signedInPhone();
  const home = await openHome(page, 1001);
  await home.getByRole('button', { name: '头像' }).tap();
  const viewer = page.getByTestId('viewer');
  await viewer.waitFor();
  await page.waitForTimeout(400);
  await drag(page, [187, 400], [187, 200], { holdMs: 700 });
  const menu = page.getByTestId('action_sheet');
  const { y } = (await menu.boundingBox())!;
  await page.waitForTimeout(400);
  expect(await viewer.count()).toBe(1);
  await drag(page, [187, y + 10], [187, 800], { halfway: () => page.goBack() });
  await menu.waitFor({ state: 'detached' });
  await page.waitForTimeout(400);
  expect(await viewer.count()).toBe(1);
});

it('a follow and a block show immediately on the user’s page and on their posts', async () => {
  const account = await newUser({ nickname: '小满' });
  const { page, screenshot } = await signedInPhone({}, account);
  const { postId, author } = await newPost('今天的风很轻', 40);
  const home = await openHome(page, author.userId);
  const scrollTo = (top: number) =>
    home.locator('[data-scroller]').evaluate((view, to) => view.scrollTo(0, to), top);
  await home.getByTestId('his_posts').waitFor();
  await scrollTo(10_000);
  // The last photos are rendered only after the scroll.
  await page.waitForTimeout(300);
  await home.getByRole('button', { name: '图片' }).last().tap();
  const viewer = page.getByTestId('viewer');
  await viewer.getByText('4/4').waitFor();
  await page.goBack();
  // If the viewer still covered the next button, Playwright would scroll the page to reach it.
  await viewer.waitFor({ state: 'detached' });

  await scrollTo(0);
  await home.getByTestId('follow').tap();
  await home.getByText('已关注').waitFor();

  await home.getByTestId('his_posts').tap();
  const posts = page.getByTestId('user_post');
  await posts.getByTestId(`list_post_${postId}`).waitFor();
  await posts.getByText('已关注').waitFor();
  await page.goBack();
  await posts.waitFor({ state: 'detached' });

  // A tap between the buttons of the title bar opens the cover. Two fingers must not zoom it or the page.
  await page.touchscreen.tap(187, 20);
  await home.getByRole('button', { name: '取消' }).tap();
  // The fingers rest before they leave the screen. Otherwise the page would keep moving, and a tap would only
  // stop it.
  await moveFingers(
    page,
    (share) => [
      [100, 650],
      [140 + 150 * share, 640 - 200 * share],
    ],
    { restMs: 120 },
  );
  expect(await page.evaluate(() => visualViewport!.scale)).toBe(1);
  await screenshot('user-home');
  const opensContextMenu = (picture: Element) =>
    picture.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  expect(await home.locator('img').first().evaluate(opensContextMenu)).toBe(false);

  await home.getByRole('button', { name: '更多' }).tap();
  await page.getByTestId('share_sheet').getByText('拉黑').tap();
  await page.getByTestId('confirm_dialog').getByRole('button', { name: '确认' }).tap();
  await home.getByText('对方已被你拉黑').waitFor();
  expect(await home.getByTestId('follow').count()).toBe(0);
  await home.getByText('解除拉黑').tap();
  await home.getByTestId('follow').getByText('关注', { exact: true }).waitFor();
});

it('an alias that was set on another device is shown, and can be removed', async () => {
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

it('the copied link to a user leads to a web page that opens the user in the app', async () => {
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
