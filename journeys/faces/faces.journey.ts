/*
 * Tests the face check in a browser page, with photos that do and don't show a face. `openPage`
 * starts a host, opens a new phone and waits until the function is on `window`. A test can pass
 * its own request listener to control how files are delivered. The tests about downloads disturb
 * one model file and count its requests.
 */
import { readFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { startHost } from '../../host/hostForTests';
import { buildTestPage } from '../support/buildTestPage';
import { newPhone } from '../support/phone';

const files = buildTestPage(import.meta.dirname, 'faces.html');
const photosWithFaces = 'node_modules/@vladmandic/face-api/demo';
const photosWithoutFaces = 'backend/seed/photos';

async function openPage(serveFiles: RequestListener = files) {
  const address = `http://${await startHost({}, serveFiles)}/faces.html`;
  const { page } = await newPhone({ address });
  await page.waitForFunction(() => 'checkAvatarFace' in window);
  return page;
}

it('checkAvatarFace recognizes whether a photo shows a face', async () => {
  const page = await openPage();
  // Sends the photo as a base64 string, because a blob can't be passed into the page. The page
  // decodes it to bytes again.
  const showsFace = (picture: Buffer) =>
    page.evaluate(async (base64) => {
      const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
      return window.checkAvatarFace(new Blob([bytes])).waitForFace();
    }, picture.toString('base64'));

  // Repeat the check, because it times out while the models are loading.
  await expect
    .poll(() => showsFace(readFileSync(`${photosWithFaces}/sample1.jpg`)), { timeout: 20_000 })
    .toBe(true);
  // Needs no polling any more, because the first check has waited until the models were loaded.
  expect(await showsFace(readFileSync(`${photosWithFaces}/sample5.jpg`))).toBe(true);
  expect(await showsFace(readFileSync(`${photosWithoutFaces}/fig-bowl.jpg`))).toBe(false);
  // Bytes that aren't a picture must give `false`, not an error.
  expect(await showsFace(Buffer.from('no picture at all'))).toBe(false);
});

/** Checks a photo with a face, and waits until the face is found. */
async function expectFace(page: Page): Promise<void> {
  // Keeps a handle to one check in the page, so that the polling below asks the same check again
  // instead of starting a new one each time.
  const faceCheck = await page.evaluateHandle(
    (base64) =>
      window.checkAvatarFace(
        new Blob([Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))]),
      ),
    readFileSync(`${photosWithFaces}/sample1.jpg`, 'base64'),
  );
  await expect.poll(() => faceCheck.evaluate((check) => check.waitForFace()), { timeout: 20_000 }).toBe(true);
}

it('checkAvatarFace still finds the face if the first download of a model file fails', async () => {
  const page = await openPage();
  const requests: string[] = [];
  await page.context().route(/facemesh.*\.bin/, async (route) => {
    requests.push(route.request().url());
    // The request is already recorded here, so the length is 1 for the first one, which fails, and
    // higher for its repeat.
    await (requests.length === 1 ? route.abort() : route.continue());
  });
  await expectFace(page);
  expect(requests).toHaveLength(2);
});

/** Shortens all timeouts in the worker, so that a download of a few seconds can exceed them. */
const SHORTEN_TIMEOUTS = `{
  const { setTimeout } = self;
  self.setTimeout = (run, ms) => setTimeout(run, ms / 10);
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  AbortSignal.timeout = (ms) => timeout(ms / 10);
}`;

it('checkAvatarFace downloads a model file only once, even if the connection is slow', async () => {
  let requests = 0;
  const page = await openPage(async (request, response) => {
    if (!/facemesh.*\.bin/.test(request.url!)) return files(request, response);
    requests++;
    const model = readFileSync('node_modules/@vladmandic/human/models/facemesh.bin');
    // At most ten pieces, each followed by 400 ms, take about 4 seconds. With timeouts cut to a
    // tenth, this equals about 40 seconds: a limit of 30 seconds for the whole download would
    // expire after 3 and cause a second request.
    const chunkSize = Math.ceil(model.length / 10);
    for (let start = 0; start < model.length; start += chunkSize) {
      response.write(model.subarray(start, start + chunkSize));
      await wait(400);
    }
    response.end();
  });
  await page.context().route(/faceWorker/, async (route) => {
    const response = await route.fetch();
    // The replacement goes in front of the worker's own code, so that it is in effect before that
    // code sets a timeout.
    await route.fulfill({ response, body: `${SHORTEN_TIMEOUTS}\n${await response.text()}` });
  });
  await expectFace(page);
  expect(requests).toBe(1);
});
