import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { startHost } from '../../host/hostForTests';
import { builtPage } from '../support/builtPage';
import { phone } from '../support/phone';

const files = builtPage(import.meta.dirname, 'faces.html');
const people = 'node_modules/@vladmandic/face-api/demo';
const things = 'backend/seed/photos';

it('tells a photo with a face from others, beside the page', async () => {
  const address = `http://${await startHost({}, files)}/faces.html`;
  const { page } = await phone({ address });
  await page.waitForFunction(() => 'checkAvatarFace' in window);
  const showsFace = (picture: Buffer) =>
    page.evaluate(async (base64) => {
      const bytes = Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0));
      return window.checkAvatarFace(new Blob([bytes])).waitForFace();
    }, picture.toString('base64'));

  // The first look brings the models; nobody who saves a picture waits for them.
  await expect.poll(() => showsFace(readFileSync(`${people}/sample1.jpg`)), { timeout: 20_000 }).toBe(true);
  expect(await showsFace(readFileSync(`${people}/sample5.jpg`))).toBe(true);
  expect(await showsFace(readFileSync(`${things}/fig-bowl.jpg`))).toBe(false);
  expect(await showsFace(Buffer.from('no picture at all'))).toBe(false);
});

it('sees the face in a photo also when the line lost once what finds it', async () => {
  const address = `http://${await startHost({}, files)}/faces.html`;
  const { page } = await phone({ address });
  await page.waitForFunction(() => 'checkAvatarFace' in window);
  const requests: string[] = [];
  await page.context().route(/facemesh.*\.bin/, async (route) => {
    requests.push(route.request().url());
    await (requests.length === 1 ? route.abort() : route.continue());
  });
  const face = await page.evaluateHandle(
    (base64) =>
      window.checkAvatarFace(new Blob([Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0))])),
    readFileSync(`${people}/sample1.jpg`, 'base64'),
  );
  await expect.poll(() => face.evaluate((check) => check.waitForFace()), { timeout: 20_000 }).toBe(true);
  expect(requests).toHaveLength(2);
});
