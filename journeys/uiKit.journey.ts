import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { startHost } from '../host/hostForTests';
import { buildTestPage } from './support/buildTestPage';
import { drag } from './support/drag';
import { newPhone, type PhoneOptions } from './support/phone';

const gallery = buildTestPage(
  fileURLToPath(new URL('../src/ui_kit/gallery', import.meta.url)),
  'index.html',
  {
    pictures: true,
  },
);

async function openGallery(options?: PhoneOptions) {
  const { page } = await newPhone({
    address: `http://${await startHost({}, gallery)}/index.html`,
    ...options,
  });
  const open = (name: string) => page.getByRole('button', { name, exact: true }).tap();
  await page.getByTestId('gallery').waitFor();
  return { page, open };
}

async function openMeasured(options?: PhoneOptions) {
  const { page } = await openGallery(options);
  return async (width: number, height: number) => {
    await page.setViewportSize({ width, height });
    return page.getByTestId('screen').evaluate((screen) => {
      const style = getComputedStyle(screen);
      const unit = (name: string) => Number(Number.parseFloat(style.getPropertyValue(name)).toFixed(3));
      return { w: unit('--w'), h: unit('--h'), r: unit('--r') };
    });
  };
}

it('measures every screen in its own units', async () => {
  const measure = await openMeasured();
  expect(await measure(375, 812)).toEqual({ w: 1, h: 1, r: 1 });
  expect(await measure(390, 844)).toEqual({ w: 1.04, h: 1.039, r: 1.039 });
  // Lower than 700 a screen counts as 700 high.
  expect(await measure(375, 667)).toEqual({ w: 1, h: 0.862, r: 0.862 });
  // A keyboard makes it no lower.
  expect(await measure(375, 400)).toEqual({ w: 1, h: 0.862, r: 0.862 });
  expect(await measure(414, 736)).toEqual({ w: 1.104, h: 0.906, r: 0.906 });
  // Whoever makes a desktop window lower does.
  const measureWindow = await openMeasured({ hasTouch: false });
  expect(await measureWindow(375, 812)).toEqual({ w: 1, h: 1, r: 1 });
  expect(await measureWindow(375, 730)).toEqual({ w: 1, h: 0.899, r: 0.899 });
  // A laptop's window, then the same with larger type.
  expect(await measureWindow(1366, 650)).toEqual({ w: 1, h: 0.862, r: 0.862 });
  expect(await measureWindow(683, 325)).toEqual({ w: 1, h: 0.862, r: 0.862 });
});

it('keeps its size above a keyboard, and stands upright where the screen is wide', async () => {
  const { page } = await openGallery({ isMobile: true });
  const field = page.getByRole('textbox').first();
  await field.focus();
  const emulation = await page.context().newCDPSession(page);
  const widthsOn = async (width: number, screenHeight: number, heights: number[]) => {
    const widths: number[] = [];
    for (const height of heights) {
      const size = { width, height, screenWidth: width, screenHeight, deviceScaleFactor: 2, mobile: true };
      await emulation.send('Emulation.setDeviceMetricsOverride', size);
      // Sizes are measured after the frame that changes them.
      await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
      widths.push(await page.getByTestId('screen').evaluate((screen) => screen.clientWidth));
    }
    return widths;
  };
  expect(await widthsOn(360, 640, [560, 240])).toEqual([360, 360]);
  const turned = await widthsOn(640, 360, [332]);
  const tablet = await widthsOn(1280, 800, [744, 400]);
  const unfolded = await widthsOn(690, 829, [744, 400]);
  expect([turned, tablet, unfolded]).toEqual([[139], [329, 329], [329, 329]]);

  // What another app beside it takes of the screen is no keyboard's.
  const fullHeight = () =>
    page
      .getByTestId('screen')
      .evaluate((screen) => getComputedStyle(screen).getPropertyValue('--full-height'));
  await widthsOn(360, 640, [560, 240]);
  expect(await fullHeight()).toBe('560px');
  await widthsOn(360, 640, [560]);
  await field.blur();
  await widthsOn(360, 640, [300]);
  expect(await fullHeight()).toBe('300px');
});

it('refreshes a list that is pulled down, and loads on at its end once asked again after a failure', async () => {
  const { page, open } = await openGallery();
  await open('List');
  const rows = page.getByTestId('demo_list').locator('p');
  const footer = page.getByTestId('list_footer');
  await footer.getByText('加载失败').waitFor();
  expect(await rows.count()).toBe(20);
  await footer.getByRole('button').tap();
  await rows.nth(39).scrollIntoViewIfNeeded();
  await footer.getByText('THE END').waitFor();
  expect(await rows.count()).toBe(60);

  await page.getByTestId('demo_list').evaluate((list) => list.scrollTo(0, 0));
  // What lies under the finger may leave the list meanwhile.
  const touched = await page.evaluateHandle(() => document.elementFromPoint(180, 200)!);
  await drag(page, [180, 200], [180, 480], { halfway: () => touched.evaluate((row) => row.remove()) });
  await page.getByText('正在刷新').waitFor();
  // It stands where its user looks, who would else take these rows for the newest.
  const failure = page.getByTestId('demo_list').getByText('加载失败');
  await failure.waitFor();
  await failure.waitFor({ state: 'detached' });
  const left = await rows.count();
  await drag(page, [180, 200], [180, 480]);
  await expect.poll(() => rows.count()).toBeLessThan(left);
});

it('lets touches through a message, but not while it tells of a failure', async () => {
  const { page, open } = await openGallery();
  const toast = page.getByTestId('toast');
  const sheet = page.getByRole('dialog');
  // Without waiting until nothing lies above the button.
  const tapSheet = () => page.getByRole('button', { name: 'Sheet', exact: true }).tap({ force: true });
  await open('Failure');
  await toast.waitFor();
  await tapSheet();
  await toast.waitFor({ state: 'detached' });
  expect(await sheet.count()).toBe(0);
  await open('Toast');
  await toast.waitFor();
  await tapSheet();
  await sheet.waitFor();
});

it('lets a sheet follow the finger: a little and it comes back, a throw and it is gone', async () => {
  const { page, open } = await openGallery();
  await open('Sheet');
  const sheet = page.getByRole('dialog');
  const cancel = sheet.getByText('取消');
  await page.waitForTimeout(400);
  const place = await cancel.boundingBox();
  await drag(page, [180, 720], [180, 745], { steps: 20 });
  await expect.poll(() => cancel.boundingBox()).toEqual(place);
  // A mouse that is let go beside it takes it nowhere later.
  await page.mouse.move(180, 720);
  await page.mouse.down();
  await page.mouse.move(180, 100);
  await page.mouse.up();
  await page.mouse.move(180, 725);
  await page.mouse.move(180, 745);
  expect(await cancel.boundingBox()).toEqual(place);
  await drag(page, [180, 720], [180, 800], { steps: 4 });
  await sheet.waitFor({ state: 'detached' });
});

it('a slow tap beside a sheet closes it, and presses nothing below', async () => {
  const { page, open } = await openGallery();
  await open('Sheet');
  const sheet = page.getByRole('dialog');
  await sheet.waitFor();
  const below = page.getByRole('button', { name: 'Toast', exact: true, includeHidden: true });
  const { x, y } = (await below.boundingBox())!;
  await drag(page, [x + 20, y + 20], [x + 20, y + 20], { steps: 1, holdMs: 400 });
  await sheet.waitFor({ state: 'detached' });
  expect(await page.getByTestId('toast').count()).toBe(0);
});

it('a tap beside a sheet that still rises was meant to open it', async () => {
  const { page, open } = await openGallery();
  await page.addStyleTag({ content: '[role=dialog] { --duration: 1500ms !important }' });
  await open('Sheet');
  const sheet = page.getByRole('dialog');
  await sheet.waitFor();
  await page.waitForTimeout(400);
  await page.touchscreen.tap(100, 100);
  await page.waitForTimeout(1500);
  expect(await sheet.getAttribute('data-motion')).toBe('enter');
  await page.touchscreen.tap(100, 100);
  await sheet.waitFor({ state: 'detached' });
});

it('a double tap opens a question and doesn’t answer it', async () => {
  const { page } = await openGallery();
  const opener = page.getByRole('button', { name: 'Confirm', exact: true });
  // Where the answers will stand.
  await opener.evaluate((button) => {
    button.style.scrollMarginTop = '40px';
    button.scrollIntoView({ block: 'center' });
  });
  const { x, y, width, height } = (await opener.boundingBox())!;
  const place = [x + width / 2, y + height / 2] as const;
  const question = page.getByRole('dialog');
  const tapTwice = async (pause: number) => {
    const first = page.touchscreen.tap(...place);
    await page.waitForTimeout(pause);
    await Promise.all([first, page.touchscreen.tap(...place)]);
    await page.waitForTimeout(600);
    expect(await question.count()).toBe(1);
    await page.touchscreen.tap(...place);
    await question.waitFor({ state: 'detached' });
  };
  await tapTwice(100);
  // A slow phone draws the question so late that its user taps again.
  await opener.evaluate((button) =>
    button.addEventListener('click', () =>
      requestAnimationFrame(() => {
        for (const end = performance.now() + 600; performance.now() < end; );
      }),
    ),
  );
  await page.waitForTimeout(600);
  await tapTwice(400);
});

it('moves the drawer with the finger, and back closes it before the page', async () => {
  const { page, open } = await openGallery();
  await open('Drawer');
  await open('Toggle');
  const drawer = page.getByRole('navigation');
  const isOut = async () => ((await drawer.boundingBox())?.x ?? -1) === 0;
  await expect.poll(isOut).toBe(true);
  await drag(page, [200, 400], [130, 400], { restMs: 200 });
  await expect.poll(isOut).toBe(true);
  // The phone's own way back, from the right edge.
  await drag(page, [370, 400], [310, 400], { steps: 2, isCancelled: true });
  await expect.poll(isOut).toBe(true);
  await drag(page, [250, 400], [60, 400], { restMs: 200 });
  await expect.poll(async () => (await drawer.boundingBox())!.x).toBe(-299);

  await open('Toggle');
  await expect.poll(isOut).toBe(true);
  await page.goBack();
  await expect.poll(isOut).toBe(false);
  await page.getByText('Main').waitFor();
});

it('changes the places of tiles, and scrolls when the finger does not hold', async () => {
  const { page, open } = await openGallery();
  await open('Reorder');
  const order = () => page.getByTestId('reorder').innerText();
  await page.getByTestId('reorder').waitFor();
  await page.waitForTimeout(450);
  await drag(page, [60, 110], [200, 250]);
  expect((await order()).replace(/\s/g, '')).toBe('ABCDEFG');
  // The hand that holds the phone touches it, too.
  const halfway = () =>
    page.getByText('D', { exact: true }).evaluate((tile) => {
      const palm = { pointerId: 99, bubbles: true };
      for (const type of ['pointerdown', 'pointerup']) tile.dispatchEvent(new PointerEvent(type, palm));
    });
  const holdUntil = () => page.locator('[data-dragged]').waitFor();
  await drag(page, [60, 110], [315, 250], { holdUntil, halfway });
  expect((await order()).replace(/\s/g, '')).toBe('BCDEFAG');
});

it('a text field with a length limit takes a flag emoji whole or not at all', async () => {
  const { page } = await openGallery({ permissions: ['clipboard-read', 'clipboard-write'] });
  const field = page.getByLabel('Lines');
  await field.fill('a'.repeat(17));
  await field.focus();
  await page.keyboard.press('End');
  await page.keyboard.insertText('🇹🇷');
  expect(await field.inputValue()).toBe('a'.repeat(17));
  await page.evaluate(() => navigator.clipboard.writeText('b🇹🇷'));
  await page.keyboard.press('Control+v');
  expect(await field.inputValue()).toBe(`${'a'.repeat(17)}b`);
  await page.keyboard.type('cde');
  expect(await field.inputValue()).toBe(`${'a'.repeat(17)}bcd`);
  await page.keyboard.press('Control+z');
  expect((await field.inputValue()).length).toBeLessThan(20);
});
