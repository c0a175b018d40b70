import { createClient } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { Visit } from '@/api/schema/gen/sns/v1/sns_pb';
import { control, gateway, newUser } from './support/backEnd';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';
import { simulateTranslation } from './support/simulateTranslation';
import { storePreferences } from './support/storePreferences';

it('keeps a tab as it was while another one is shown', async () => {
  const { author } = await newPost('早', 18);
  const { page } = await signedInPhone({}, author);
  const home = page.getByTestId('root_tab_map');
  await home.evaluate((tab) => tab.setAttribute('data-left-by', 'this test'));
  await page.getByTestId('tab_post').click();
  await home.waitFor({ state: 'hidden' });
  await page.getByTestId('tab_map').click();
  await home.waitFor();
  expect(await home.getAttribute('data-left-by')).toBe('this test');

  // It is hidden while it still glides, and tells of that, too.
  await page.getByTestId('tab_me').click();
  const me = page.getByTestId('root_tab_me');
  await me.getByText('早').waitFor();
  await me.locator('[data-scroller]').evaluate(async (scroller) => {
    scroller.scrollTo({ top: 400, behavior: 'smooth' });
    // A tap comes between two frames.
    while (scroller.scrollTop < 100) await new Promise((resolve) => setTimeout(resolve, 5));
    document.querySelector<HTMLElement>('[data-testid="tab_map"]')!.click();
  });
  await home.waitFor();
});

it('closes what is open on a tab before it offers to leave the app, also after another page', async () => {
  const { page } = await signedInPhone();
  await page.getByTestId('tab_chat').tap();
  const settings = page.getByTestId('root_tab_chat').getByRole('button', { name: '设置', exact: true });
  await settings.tap();
  const panel = page.getByTestId('setting');
  await panel.waitFor();
  await openLink(page, '/me_setting_index');
  await panel.waitFor({ state: 'hidden' });
  await page.goBack();
  await panel.waitFor();
  await page.waitForTimeout(400);
  await page.goBack();
  await panel.waitFor({ state: 'hidden' });
  expect(await page.getByTestId('toast').count()).toBe(0);
});

it('goes on while the browser translates it, and leaves what is typed as it is', async () => {
  const { page } = await signedInPhone();
  await page.evaluate(simulateTranslation);
  for (const view of ['near', 'map']) {
    const label = page.getByTestId(`home_${view}`);
    await label.tap();
    await expect.poll(() => label.getAttribute('aria-selected')).toBe('true');
  }
  await page.getByTestId('tab_post').tap();
  await page.getByRole('button', { name: '发布' }).tap();
  const field = page.getByTestId('publish_text');
  await field.tap();
  await page.keyboard.type('hello');
  expect(await field.innerText()).toBe('hello');
  const publish = page.getByTestId('publish');
  await publish.getByText('所有人可见').tap();
  await page.getByTestId('action_sheet').getByText('仅自己').tap();
  await publish.getByText('仅自己可见').waitFor();
  // As React does it, which goes on with the texts that it has drawn.
  const words = await page.evaluate(async () => {
    const line = document.body.appendChild(document.createElement('p'));
    const [gone, changed] = ['gone ', 'old '].map((word) => line.appendChild(document.createTextNode(word)));
    await new Promise(requestAnimationFrame);
    line.removeChild(gone!);
    line.insertBefore(document.createTextNode('before '), changed!);
    changed!.nodeValue = 'new';
    await new Promise(requestAnimationFrame);
    return line.textContent;
  });
  expect(words).toBe('BEFORE NEW');
});

it('uncovers the app once its ad was seen, or skipped', async () => {
  const { page, restart } = await signedInPhone({ showsSplashAd: true }, await newUser());
  const ad = page.getByTestId('splash_ad');
  await ad.waitFor();
  await ad.waitFor({ state: 'detached' });
  await restart();
  await ad.getByRole('button', { name: '跳过' }).tap();
  await page.getByTestId('tab_post').tap({ timeout: 1500 });
});

it('offers a new start where a page could not be loaded, and keeps the others', async () => {
  const { page, errors, restart } = await signedInPhone();
  const [root, feed, chat] = [/root-.*\.js/, /postsTab.*\.js/, /chat-.*\.js/];
  const startWithout = async (code: RegExp) => {
    await page.route(code, (request) => request.abort());
    await restart();
  };
  const retry = page.getByText('重试');
  const startAnew = () => Promise.all([page.waitForEvent('load'), retry.click()]);
  const openChat = async () => {
    await page.getByTestId('tab_chat').click();
    await page
      .getByTestId(/^convo_item_quon/)
      .first()
      .click();
  };
  await startWithout(root);
  await retry.waitFor();
  await page.unroute(root);
  await startAnew();

  await startWithout(chat);
  await openChat();
  await retry.waitFor();
  await page.unroute(chat);
  await startAnew();
  await openChat();
  await page.getByTestId('chat').waitFor();

  await startWithout(feed);
  await page.getByTestId('tab_post').click();
  await retry.waitFor();
  await page.getByTestId('tab_me').click();
  await page.getByTestId('root_tab_me').waitFor();
  await page.getByTestId('tab_post').click();
  await page.unroute(feed);
  await startAnew();
  await page.getByTestId('tab_post').click();
  await page.getByText('热门').waitFor();

  await startWithout(/profile-.*\.js/);
  await page.getByTestId('tab_me').click();
  await page.getByTestId('me_main').getByRole('button', { name: '分享' }).click();
  await retry.waitFor();
  errors.length = 0;
});

it('has a tab whole, without a new start, whose code got no answer, and a hotel’s login page in place of its style', async () => {
  const { page, errors, restart } = await signedInPhone();
  await page.clock.install();
  const [code, style] = [/tabs-.*\.js/, /meTab.*\.css/];
  await page.route(code, () => {}, { times: 1 });
  const loginPage = { contentType: 'text/html', body: '<h1>Welcome</h1>' };
  await page.route(style, (request) => request.fulfill(loginPage));
  const asked = page.waitForRequest(code);
  await restart();
  await asked;
  await page.clock.fastForward(20_000);
  await page.getByTestId('tab_me').tap();
  await page.getByText('重试').waitFor();
  await page.unroute(style);
  await page.getByTestId('tab_post').tap();
  await page.getByTestId('tab_me').tap();
  const edit = page.getByTestId('me_main').getByRole('button', { name: '编辑资料' });
  // Without its style it stands on the left.
  expect((await edit.boundingBox())!.x).toBeGreaterThan(100);
  errors.length = 0;
});

it('has its messages, without a new start, when no answer came to the request for their database’s code', async () => {
  const [ann, ben] = await Promise.all([newUser(), newUser()]);
  const { page, errors, restart } = await signedInPhone({}, ann);
  await control('say', { from: ben.userId, to: ann.userId, text: '在吗' });
  const tab = page.getByTestId('tab_chat');
  await tab.getByText('1').waitFor();
  await page.clock.install();
  let isDead = true;
  await page.context().route(/worker-.*\.js/, (request) => (isDead ? undefined : request.continue()));
  await restart();
  // Its page wants them, too.
  await tab.tap();
  await page.waitForTimeout(2000);
  isDead = false;
  await page.clock.fastForward(20_000);
  await page.getByText('在吗').waitFor();
  errors.length = 0;
});

it('has its tabs’ icons again that got lost once, also where the phone never noticed', async () => {
  const { page, errors, restart } = await signedInPhone();
  const look = async () => (await page.getByTestId('tab_me').screenshot()).toString('base64');
  const address = /nav_me_false/;
  const arrived = page.waitForResponse(address);
  await page.route(address, (request) => request.continue());
  await restart();
  await arrived;
  await page.evaluate(() => document.fonts.ready);
  const whole = await look();
  await page.unroute(address);
  await page.route(address, (request) => request.abort(), { times: 1 });
  await restart();
  await page.getByTestId('tab_me').waitFor();
  expect(await look()).not.toBe(whole);
  await expect.poll(look, { timeout: 20_000 }).toBe(whole);
  errors.length = 0;
});

it('has its messages, and sends what it was ended with, once the line is back that broke off at its start', async () => {
  const [ann, { author, postId, comments }] = await Promise.all([newUser(), newPost('早')]);
  const { page, errors, restart } = await signedInPhone({}, ann);
  const unsent = { name: 'comment', what: { postId, content: '早安' }, since: Date.now() };
  await storePreferences(page, { [`${ann.userId}_submissions`]: JSON.stringify([unsent]) });
  const code = /tabs-.*\.js/;
  await page.route(code, (request) => request.abort());
  await restart();
  const soon = { timeout: 20_000 };
  // Neither the messages nor what is still to be sent can do without it.
  const failures = () => errors.filter((error) => /^Crash report.* \/build\/tabs-/.test(error)).length;
  await expect.poll(failures, soon).toBeGreaterThan(1);
  await control('say', { from: author.userId, to: ann.userId, text: '在吗' });
  await page.unroute(code);
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await page.getByTestId('tab_chat').getByText('1').waitFor();
  await expect.poll(async () => (await comments()).map(({ content }) => content), soon).toEqual(['早安']);
  errors.length = 0;
});

it('follows the phone into the dark, and back', async () => {
  const { page, screenshot } = await signedInPhone({ language: 'en' });
  const theme = () => page.evaluate(() => document.documentElement.dataset.theme);
  expect(await theme()).toBe('light');
  await page.emulateMedia({ colorScheme: 'dark' });
  await expect.poll(theme).toBe('dark');
  await screenshot('root-dark');
  await page.emulateMedia({ colorScheme: 'light' });
  await expect.poll(theme).toBe('light');
});

it('closes the drawer with back, and leaves the app after two more presses', async () => {
  const { page } = await signedInPhone();
  const app = page.url();
  const back = () => page.evaluate(() => history.back());
  await page.getByTestId('tab_me').click();
  await page.getByRole('button', { name: '更多' }).last().click();
  const drawer = page.getByTestId('slider');
  await expect.poll(async () => (await drawer.boundingBox())?.x).toBe(0);
  await back();
  await expect.poll(async () => (await drawer.boundingBox())?.x).toBe(-299);
  await back();
  await page.getByText('再次点击返回则关闭Quon').waitFor();
  await back();
  await expect.poll(() => page.isClosed() || page.url()).not.toBe(app);
});

it('greets by the hour at which the drawer comes out', async () => {
  const { page } = await signedInPhone();
  await page.getByTestId('tab_me').click();
  for (const [hour, greeting] of [
    [22, '晚上好'],
    [8, '早上好'],
  ] as const) {
    await page.clock.setFixedTime(new Date(2030, 0, 1, hour));
    await page.getByRole('button', { name: '更多' }).last().click();
    await page.getByTestId('slider').getByText(greeting).waitFor();
    await page.evaluate(() => history.back());
  }
});

it('opens what a link names, and back leads out of it, however many links came before', async () => {
  const { page } = await signedInPhone();
  for (const link of ['quonapp://nothing', 'quonapp://post?id=12']) {
    await page.evaluate((hash) => {
      location.hash = hash;
    }, link);
  }
  const post = page.getByTestId('post_image');
  await post.waitFor();
  await page.evaluate(() => history.back());
  await post.waitFor({ state: 'detached' });
});

it('says of all that a link names and that is gone what became of it, and offers no other try', async () => {
  const { page } = await signedInPhone();
  const words = {
    post: '该动态不可见',
    'post/video': '该动态不可见',
    user: '用户已失效',
    club: '已下线',
    spotilight: '暂无相关内容',
  };
  for (const [name, text] of Object.entries(words)) {
    await openLink(page, `quonapp://${name}?id=987654`);
    await page.getByText(text).last().waitFor();
    expect(await page.getByText('重试').count()).toBe(0);
    await page.evaluate(() => history.back());
    await page.getByText(text).waitFor({ state: 'detached' });
  }
});

it('a website that leads its reader to somebody’s page doesn’t learn who he is', async () => {
  const { userId, token } = await newUser();
  const { page } = await signedInPhone();
  for (const address of [`/#quonapp://user?id=${userId}`, `/?extMsg=user?id=${userId}`]) {
    await page.evaluate((text) => location.assign(text), address);
    const question = page.getByTestId('confirm_dialog');
    await question.getByText('对方能看到你的访问').waitFor();
    await question.getByText('取消').tap();
    await question.waitFor({ state: 'detached' });
  }
  const headers = { Authorization: `Bearer ${token}` };
  const { list } = await createClient(Visit, gateway()).getVisitorList({ last: 0 }, { headers });
  expect([list, await page.getByTestId('user_home').count()]).toEqual([[], 0]);
});
