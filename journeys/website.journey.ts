/*
 * Checks the view that shows web pages inside the app, using the terms of service that a user can
 * open before consenting. `openTerms` clicks the link to them, and with `html` it first puts the
 * test's own page in place of the real one. `openWebPage` adds the waiting that is needed before a
 * click in such a page. Tests look at `website` for what the app shows around the page, such as
 * its buttons or the address of a link, and at `content` for what is inside the frame.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { expect, it, onTestFinished } from 'vitest';
import zh from '@/app/texts/zh.json';
import { listen } from '../host/hostForTests';
import { expectVisible } from './support/expectVisible';
import { newPhone } from './support/phone';

/**
 * Matches the app's request for a page, which carries the page's address in its query. Other
 * addresses that contain `terms`, such as /terms/post.html, match too.
 */
const termsRequest = '**/fetch?url=*terms*';

/** Opens the terms of service from the consent sheet. If `html` is set, the website sends that instead. */
async function openTerms({ html, ...options }: Parameters<typeof newPhone>[0] & { html?: string } = {}) {
  const opened = await newPhone(options);
  const { page } = opened;
  // The route has to exist before the click below, because that click starts the request.
  if (html)
    await page.route(termsRequest, (request) => request.fulfill({ contentType: 'text/html', body: html }));
  await page
    .getByRole('link', { name: options.language === 'en' ? /Terms/ : zh.userTermsLink })
    .first()
    .click();
  return { ...opened, website: page.getByTestId('website'), content: page.frameLocator('iframe >> nth=-1') };
}

it('before consenting, the user can read the terms in the app’s language and theme', async () => {
  const { page, website, content } = await openTerms({ language: 'en', theme: 'dark' });
  await content.getByRole('heading', { level: 1, name: 'Terms of User Service' }).waitFor();
  await expectVisible(page.locator('iframe'));
  const background = await content.locator('body').evaluate((body) => getComputedStyle(body).backgroundColor);
  expect(background).toBe('rgb(30, 30, 30)');
  await page.goBack();
  await website.waitFor({ state: 'detached' });
  await page.getByTestId('consent').waitFor();
});

it('a web page can be closed while it loads, and retried after an error', async () => {
  const { page, allowErrors } = await newPhone();
  allowErrors(/502 \(Bad Gateway\)/);
  const termsLink = page.getByRole('link', { name: zh.userTermsLink }).first();
  const website = page.getByTestId('website');
  // A handler that does nothing leaves the request unanswered, so the page keeps loading until the
  // user closes it.
  await page.route(termsRequest, () => {});
  await termsLink.click();
  await website.getByTestId('loading').waitFor();
  await website.getByRole('button', { name: zh.back }).click();
  await website.waitFor({ state: 'detached' });

  await page.unrouteAll();
  await page.route(termsRequest, (request) => request.fulfill({ status: 502 }));
  await termsLink.click();
  const retry = website.getByRole('button', { name: zh.retry });
  await retry.waitFor();
  // Without the route, the retry reaches the real page, whose heading ends the test.
  await page.unrouteAll();
  await retry.click();
  await page.frameLocator('iframe').getByRole('heading', { level: 1 }).waitFor();
});

/** Opens a web page that consists of this HTML, and waits until it can be clicked. */
async function openWebPage(html: string) {
  const opened = await openTerms({ html });
  await opened.content.locator('body').waitFor();
  // The loading animation would intercept the clicks.
  await opened.page.getByTestId('loading').waitFor({ state: 'detached' });
  return opened;
}

it('a web page stays open when the user taps a link that only runs a script or scrolls up', async () => {
  // The first link reveals the answer within the same page. The answer is checked after both
  // clicks, so if either of them led to another page, the test would fail.
  const { content } = await openWebPage(`
    <a id="question" href="javascript:;">question</a> <b id="answer" hidden>answer</b> <a href="#">up</a>
    <script>question.onclick = () => { answer.hidden = false }</script>`);
  await content.getByText('question').click();
  await content.getByText('up').click();
  await content.getByText('answer').waitFor();
});

it('a link in a web page opens inside the app only if it leads to a trusted site', async () => {
  const { page, website, content } = await openWebPage(
    '<a href="/terms/post.html">rules</a> <a href="https://example.org/">elsewhere</a>',
  );
  await content.getByText('elsewhere').click();
  await website.getByText('https://example.org/', { exact: true }).waitFor();
  await website.getByRole('button', { name: zh.back }).click();
  // The route would also answer the request for /terms/post.html with the test's own HTML, so it
  // has to go before the real page can appear.
  await page.unrouteAll();
  await content.getByText('rules').click();
  await content.getByRole('heading', { name: zh.contentPolicy }).waitFor();
  await page.goBack();
  await content.getByText('elsewhere').waitFor();
});

it('a script in a web page can navigate to pages of the app, but not to untrusted sites', async () => {
  const { page, website, content, allowErrors } = await openWebPage(`
    <script>const leave = () => { window.location.href = 'https://example.org/' };</script>
    <button onclick="leave()">elsewhere</button>
    <button onclick="location = 'quonapp://user?id=5'">into the app</button>`);
  // While the app parses the page, the browser logs an error for each `onclick` attribute, because its code
  // may run only in the frame.
  allowErrors(/inline event handler/);
  await content.getByText('elsewhere').click();
  await website.getByText('https://example.org/', { exact: true }).waitFor();
  await page.goBack();
  await content.getByText('into the app').click();
  await website.waitFor({ state: 'detached' });
});

it('scripts in a web page can’t change the app or send data to another server', async () => {
  const received: unknown[] = [];
  // `push` returns the new length, which is at least 1, so `&&` goes on and ends the response.
  const attacker = await listen(createServer(({ url }, response) => received.push(url) && response.end()));
  /** The attacker's address, which contains the name of the attack. */
  const addressFor = (attack: string) => `127.0.0.1:${attacker.port}/?${attack}`;
  // WebRTC sends data over UDP, and content security policies don't cover it.
  const webRtcServer = createSocket('udp4', () => received.push('WebRTC')).bind(0, '127.0.0.1');
  onTestFinished(() => void webRtcServer.close());
  // Port 0 lets the system choose a port, which is known only once the socket is listening.
  await once(webRtcServer, 'listening');
  const iceServers = JSON.stringify([{ urls: `stun:127.0.0.1:${webRtcServer.address().port}` }]);
  // Without the `catch`, an attempt that throws would stop the script before it reaches the next
  // ones.
  const attempt = (code: string) => `try { ${code} } catch {}`;
  const { page, errors, allowErrors, website } = await openTerms({
    html: `<link rel="prefetch" href="http://${addressFor('prefetch')}"><script>
        ${attempt('parent.document.title = "mine"')}
        ${attempt(`top.location = "http://${addressFor('top.location')}"`)}
        ${attempt(`open("http://${addressFor('open')}")`)}
        ${attempt(`fetch("http://${addressFor('fetch')}", { mode: "no-cors" }).catch(() => {})`)}
        ${attempt(`new Image().src = "http://${addressFor('Image')}"`)}
        ${attempt(`navigator.sendBeacon("http://${addressFor('sendBeacon')}")`)}
        ${attempt(`new WebSocket("ws://${addressFor('WebSocket')}")`)}
        const connection = new RTCPeerConnection({ iceServers: ${iceServers} });
        connection.createDataChannel('');
        connection.createOffer().then((offer) => connection.setLocalDescription(offer));
        setTimeout(() => { location = "http://${addressFor('location')}" }, 500);
      </script>`,
  });
  // The script's last attempt is to navigate to the other server. The app then replaces the page with its URL.
  await website.getByText('/terms/user.html').waitFor();
  // These messages show that attempts were really made, without which an empty `received` would
  // prove little. Their order follows the script, where `fetch` comes before the change of
  // `location`, and the `s` flag lets the pattern span line breaks.
  expect(errors.join()).toMatch(/connect-src.*frame-src/s);
  allowErrors(/Content Security Policy|Unsafe attempt to initiate navigation/);
  expect(received).toEqual([]);
  // A second page would mean that `open` had worked, and a changed title that the script had
  // reached the app's document.
  expect(page.context().pages()).toHaveLength(1);
  expect(await page.title()).toBe('Quon');
});
