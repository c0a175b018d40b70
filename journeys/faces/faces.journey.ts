import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { startHost } from '../../host/hostForTests';
import { buildTestPage } from '../support/buildTestPage';
import { newPhone } from '../support/phone';

const files = buildTestPage(import.meta.dirname, 'faces.html');
const photosWithFaces = 'node_modules/@vladmandic/face-api/demo';
const photosWithoutFaces = 'backend/seed/photos';

async function openPage() {
  const address = `http://${await startHost({}, files)}/faces.html`;
  const { page } = await newPhone({ address });
  await page.waitForFunction(() => 'checkAvatarFace' in window);
  return page;
}

it('checkAvatarFace recognizes whether a photo shows a face', async () => {
  const page = await openPage();
  const showsFace = (picture: Buffer) =>
    page.evaluate(async (base64) => {
      const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
      return window.checkAvatarFace(new Blob([bytes])).waitForFace();
    }, picture.toString('base64'));

  // Repeat the check, because it times out while the models are loading.
  await expect
    .poll(() => showsFace(readFileSync(`${photosWithFaces}/sample1.jpg`)), { timeout: 20_000 })
    .toBe(true);
  expect(await showsFace(readFileSync(`${photosWithFaces}/sample5.jpg`))).toBe(true);
  expect(await showsFace(readFileSync(`${photosWithoutFaces}/fig-bowl.jpg`))).toBe(false);
  expect(await showsFace(Buffer.from('no picture at all'))).toBe(false);
});

it('checkAvatarFace still finds the face if the first download of a model file fails', async () => {
  const page = await openPage();
  const requests: string[] = [];
  await page.context().route(/facemesh.*\.bin/, async (route) => {
    requests.push(route.request().url());
    await (requests.length === 1 ? route.abort() : route.continue());
  });
  const faceCheck = await page.evaluateHandle(
    (base64) =>
      window.checkAvatarFace(
        new Blob([Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))]),
      ),
    readFileSync(`${photosWithFaces}/sample1.jpg`, 'base64'),
  );
  await expect.poll(() => faceCheck.evaluate((check) => check.waitForFace()), { timeout: 20_000 }).toBe(true);
  expect(requests).toHaveLength(2);
});
