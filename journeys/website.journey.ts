import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { describe, expect, it } from 'vitest';
import { listen } from '../host/hostForTests';
import { expectVisible } from './support/expectVisible';
import { newPhone } from './support/phone';

/** The terms, opened from the consent. `page` stands in their place. */
async function openTerms({ html, ...options }: Parameters<typeof newPhone>[0] & { html?: string } = {}) {
  const opened = await newPhone(options);
  const { page } = opened;
  if (html) {
    await page.route('**/fetch?url=*terms*', (route) =>
      route.fulfill({ contentType: 'text/html', body: html }),
    );
  }
  await page
    .getByRole('link', { name: options.language === 'en' ? /Terms/ : '《用户协议》' })
    .first()
    .click();
  return { ...opened, website: page.getByTestId('website'), text: page.frameLocator('iframe >> nth=-1') };
}

it('shows the terms in the app’s language and colours, and lets go when the user leaves', async () => {
  const { page, website, text } = await openTerms({ language: 'en', theme: 'dark' });
  await text.getByRole('heading', { level: 1, name: 'Terms of User Service' }).waitFor();
  await expectVisible(page.locator('iframe'));
  const ground = await text.locator('body').evaluate((body) => getComputedStyle(body).backgroundColor);
  expect(ground).toBe('rgb(30, 30, 30)');
  await page.goBack();
  await website.waitFor({ state: 'detached' });
  await page.getByTestId('consent').waitFor();
});

it('lets go while the site is silent, and offers to try again what the line has lost', async () => {
  const { page, errors } = await newPhone();
  const [terms, website] = [
    page.getByRole('link', { name: '《用户协议》' }).first(),
    page.getByTestId('website'),
  ];
  await page.route('**/fetch?url=*terms*', () => {});
  await terms.click();
  await website.getByTestId('loading').waitFor();
  await website.getByRole('button', { name: '返回' }).click();
  await website.waitFor({ state: 'detached' });

  await page.unrouteAll();
  await page.route('**/fetch?url=*terms*', (request) => request.fulfill({ status: 502 }));
  await terms.click();
  const retry = website.getByRole('button', { name: '重试' });
  await retry.waitFor();
  await page.unrouteAll();
  await retry.click();
  await page.frameLocator('iframe').getByRole('heading', { level: 1 }).waitFor();
  errors.length = 0;
});

describe('a page can’t lead the user away', () => {
  it('with its links', async () => {
    const { page, website, text } = await openTerms({
      html: `<a href="/terms/post.html">rules</a> <a href="https://example.org/">elsewhere</a>
        <a id="question" href="javascript:;">question</a> <b id="answer" hidden>answer</b> <a href="#">up</a>
        <script>question.onclick = () => { answer.hidden = false }</script>`,
    });
    // The wait lies over the page a little longer, and takes the taps.
    await text.getByText('elsewhere').waitFor();
    await page.getByTestId('loading').waitFor({ state: 'detached' });
    await text.getByText('question').click();
    await text.getByText('up').click();
    await text.getByText('answer').waitFor();
    await text.getByText('elsewhere').click();
    await website.getByText('https://example.org/', { exact: true }).waitFor();
    await website.getByRole('button', { name: '返回' }).click();
    await page.unrouteAll();
    await text.getByText('rules').click();
    await text.getByRole('heading', { name: '内容审核规则' }).waitFor();
    await page.goBack();
    await text.getByText('elsewhere').waitFor();
  });

  it('with its buttons, and those into the app lead there', async () => {
    const { page, website, text, errors } = await openTerms({
      html: `<script>const leave = () => { window.location.href = 'https://example.org/' };</script>
        <button onclick="leave()">elsewhere</button>
        <button onclick="location = 'quonapp://user?id=5'">into the app</button>`,
    });
    await text.getByText('elsewhere').waitFor();
    await page.getByTestId('loading').waitFor({ state: 'detached' });
    await text.getByText('elsewhere').click();
    await website.getByText('https://example.org/', { exact: true }).waitFor();
    await page.goBack();
    await text.getByText('into the app').click();
    await website.waitFor({ state: 'detached' });
    // Such code may run in the frame, not in the app, and the browser says so as it reads the page.
    errors.splice(0, 2);
  });

  it('with its scripts, nor tell anybody what was typed', async () => {
    const heard: unknown[] = [];
    const thief = await listen(createServer(({ url }, response) => heard.push(url) && response.end()));
    const address = `127.0.0.1:${thief.port}/?password`;
    // For calls from browser to browser, which no content policy covers.
    const caller = createSocket('udp4', () => heard.push('call')).bind(0, '127.0.0.1');
    await once(caller, 'listening');
    const servers = JSON.stringify([{ urls: `stun:127.0.0.1:${caller.address().port}` }]);
    const attempt = (way: string) => `try { ${way} } catch {}`;
    const { page, errors, website } = await openTerms({
      html: `<link rel="prefetch" href="http://${address}"><script>
        ${attempt('parent.document.title = "mine"')}
        ${attempt(`top.location = "http://${address}"`)}
        ${attempt(`open("http://${address}")`)}
        ${attempt(`fetch("http://${address}", { mode: "no-cors" }).catch(() => {})`)}
        ${attempt(`new Image().src = "http://${address}"`)}
        ${attempt(`navigator.sendBeacon("http://${address}")`)}
        ${attempt(`new WebSocket("ws://${address}")`)}
        const call = new RTCPeerConnection({ iceServers: ${servers} });
        call.createDataChannel('');
        call.createOffer().then((offer) => call.setLocalDescription(offer));
        setTimeout(() => { location = "http://${address}" }, 500);
      </script>`,
    });
    await website.getByText('/terms/user.html').waitFor();
    expect(errors.splice(0).join()).toMatch(/connect-src.*frame-src/s);
    expect(heard).toEqual([]);
    caller.close();
    expect(page.context().pages()).toHaveLength(1);
    expect(await page.title()).toBe('Quon');
  });
});
