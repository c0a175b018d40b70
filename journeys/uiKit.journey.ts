/*
 * Opens the UI kit's gallery in a browser and checks how its components react to touch, mouse,
 * keyboard and window size. The gallery is built when the module loads, and `openGallery` serves
 * that build and opens it on a new phone. The other helpers start from `openGallery`, bring one
 * component into a known state and return what a test needs to move or measure it. Components
 * move, so positions are compared only after waiting for stillness or by polling.
 */
import { fileURLToPath } from 'node:url';
import { describe, expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { startHost } from '../host/hostForTests';
import { buildTestPage } from './support/buildTestPage';
import { drag } from './support/drag';
import { newPhone, type PhoneOptions } from './support/phone';
import { untilStill } from './support/untilStill';

const gallery = buildTestPage(
  fileURLToPath(new URL('../src/ui_kit/gallery', import.meta.url)),
  'index.html',
  {
    pictures: true,
  },
);

async function openGallery(options?: PhoneOptions) {
  // `options` is spread last, so a caller adds settings such as `hasTouch: false`, and an
  // `address` of its own would win over this one.
  const { page } = await newPhone({
    address: `http://${await startHost({}, gallery)}/index.html`,
    ...options,
  });
  const tapButton = (name: string) => page.getByRole('button', { name, exact: true }).tap();
  await page.getByTestId('gallery').waitFor();
  return { page, tapButton };
}

/** Returns a function that resizes the window and measures the design units in it. */
async function measureUnits(options?: PhoneOptions) {
  const { page } = await openGallery(options);
  return async (width: number, height: number) => {
    await page.setViewportSize({ width, height });
    return page.getByTestId('screen').evaluate((screen) => {
      const style = getComputedStyle(screen);
      // The property is read as text, so it is parsed and then rounded for an exact comparison. A
      // height of 844 gives 844 / 812 = 1.0394…, which becomes 1.039.
      const unit = (name: string) => Number(Number.parseFloat(style.getPropertyValue(name)).toFixed(3));
      return { w: unit('--w'), h: unit('--h'), r: unit('--r') };
    });
  };
}

// At 375 by 812 pixels, all three units are 1. On a phone, `w` follows the width and `h` the
// height, and `r` equals the smaller one: at 414 by 736, w = 414 / 375 = 1.104 and h = 736 / 812 =
// 0.906, so r = 0.906. The lower bound is 700 / 812 = 0.862.
it('on short screens, the user interface shrinks to no less than 86% of its size', async () => {
  const unitsOnPhone = await measureUnits();
  expect(await unitsOnPhone(375, 812)).toEqual({ w: 1, h: 1, r: 1 });
  expect(await unitsOnPhone(390, 844)).toEqual({ w: 1.04, h: 1.039, r: 1.039 });
  expect(await unitsOnPhone(414, 736)).toEqual({ w: 1.104, h: 0.906, r: 0.906 });
  // On screens less than 700 pixels high, the units don't shrink any further.
  expect(await unitsOnPhone(375, 667)).toEqual({ w: 1, h: 0.862, r: 0.862 });
  // The plain ratio would be 400 / 812 = 0.493, but the bound gives the same result as for a
  // height of 667.
  expect(await unitsOnPhone(375, 400)).toEqual({ w: 1, h: 0.862, r: 0.862 });

  // Without touch, `w` stays 1 even in a window 1366 pixels wide, while `h` still follows the
  // height.
  const unitsOnDesktop = await measureUnits({ hasTouch: false });
  expect(await unitsOnDesktop(375, 812)).toEqual({ w: 1, h: 1, r: 1 });
  expect(await unitsOnDesktop(375, 730)).toEqual({ w: 1, h: 0.899, r: 0.899 });
  // A window on a laptop, without zoom and with a zoom of 200%.
  expect(await unitsOnDesktop(1366, 650)).toEqual({ w: 1, h: 0.862, r: 0.862 });
  expect(await unitsOnDesktop(683, 325)).toEqual({ w: 1, h: 0.862, r: 0.862 });
});

/** Opens the gallery and focuses a text field. `resize` can simulate a keyboard that covers the screen. */
async function openResizable() {
  const { page } = await openGallery({ isMobile: true });
  const field = page.getByRole('textbox').first();
  await field.focus();
  // The DevTools protocol can set the height of the window apart from that of the screen. A
  // smaller `height` with the same `screenHeight` is what the app sees when a keyboard opens.
  const devTools = await page.context().newCDPSession(page);
  const resize = async (width: number, screenHeight: number, height: number) => {
    const size = { width, height, screenWidth: width, screenHeight, deviceScaleFactor: 2, mobile: true };
    await devTools.send('Emulation.setDeviceMetricsOverride', size);
    // The app measures its size after the next frame.
    await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
  };
  return { page, field, resize };
}

// Each row holds a name, the app's expected width, the screen and two window heights, the second
// of which is what a keyboard leaves. In landscape, the app has to stay 139 pixels wide when the
// window shrinks from 332 to 160.
it.each([
  ['a phone in portrait', 360, { width: 360, height: 640 }, [560, 240]],
  ['a phone in landscape', 139, { width: 640, height: 360 }, [332, 160]],
  ['a tablet', 329, { width: 1280, height: 800 }, [744, 400]],
  ['an unfolded phone', 329, { width: 690, height: 829 }, [744, 400]],
])(
  'on %s, the app is %i pixels wide, even while a keyboard is open',
  async (_, appWidth, screen, heights) => {
    const { page, resize } = await openResizable();
    for (const height of heights) {
      await resize(screen.width, screen.height, height);
      expect(await page.getByTestId('screen').evaluate(({ clientWidth }) => clientWidth)).toBe(appWidth);
    }
  },
);

it('the CSS variable `--full-height` shrinks in a split screen, but not for an open keyboard', async () => {
  const { page, field, resize } = await openResizable();
  const fullHeight = () =>
    page
      .getByTestId('screen')
      .evaluate((screen) => getComputedStyle(screen).getPropertyValue('--full-height'));
  await resize(360, 640, 560);
  await resize(360, 640, 240);
  expect(await fullHeight()).toBe('560px');
  await resize(360, 640, 560);
  // While the field had focus, the fall from 560 to 240 counted as a keyboard and left the
  // variable at 560px. Without focus, the fall from 560 to 300 counts as a split screen, so the
  // variable follows it.
  await field.blur();
  await resize(360, 640, 300);
  expect(await fullHeight()).toBe('300px');
});

async function openList() {
  const { page, tapButton } = await openGallery();
  await tapButton('List');
  const list = page.getByTestId('demo_list');
  const rows = list.locator('p');
  const footer = page.getByTestId('list_footer');
  // The gallery's list simulates a failure of its second page.
  await footer.getByText(zh.loadFailed).waitFor();
  expect(await rows.count()).toBe(20);
  return { page, list, rows, footer };
}

it('a tap on the footer of a list retries a page that failed to load', async () => {
  const { rows, footer } = await openList();
  await footer.getByRole('button').tap();
  // Counted from 0, this is the last of the 40 rows that exist after the retry. Scrolling to it
  // makes the list load its last page: 20 + 20 + 20 = 60.
  await rows.nth(39).scrollIntoViewIfNeeded();
  await footer.getByText('THE END').waitFor();
  expect(await rows.count()).toBe(60);
});

it('pulling down a list refreshes the list, even if the row under the finger is removed', async () => {
  const { page, list, rows, footer } = await openList();
  await footer.getByRole('button').tap();
  await expect.poll(() => rows.count()).toBeGreaterThan(20);
  await list.evaluate((view) => view.scrollTo(0, 0));
  // The drag starts on this element. A browser keeps sending a touch's events to the element where
  // the touch began, and once that is removed, they no longer bubble up to the list. The refresh
  // has to work even so.
  const touchedRow = await page.evaluateHandle(() => document.elementFromPoint(180, 200)!);
  await drag(page, [180, 200], [180, 480], { halfway: () => touchedRow.evaluate((row) => row.remove()) });
  await page.getByText(zh.refreshing).waitFor();
  // The gallery's list simulates a failure of the first refresh.
  const failure = list.getByText(zh.loadFailed).first();
  await failure.waitFor();
  await failure.waitFor({ state: 'detached' });

  // The second refresh succeeds and leaves only the first page.
  const rowsBefore = await rows.count();
  await drag(page, [180, 200], [180, 480]);
  await expect.poll(() => rows.count()).toBeLessThan(rowsBefore);
});

it('a toast blocks taps on the buttons behind it only if the toast is modal', async () => {
  const { page, tapButton } = await openGallery();
  const toast = page.getByTestId('toast');
  const sheet = page.getByRole('dialog');
  // `force` makes Playwright tap even while the toast covers the button.
  const openSheet = () => page.getByRole('button', { name: 'Sheet', exact: true }).tap({ force: true });
  await tapButton('Failure');
  await toast.waitFor();
  // The toast has to swallow this tap. The sheet is counted only after the toast has gone, which
  // gives a sheet opened by mistake time to appear.
  await openSheet();
  await toast.waitFor({ state: 'detached' });
  expect(await sheet.count()).toBe(0);
  await tapButton('Toast');
  await toast.waitFor();
  await openSheet();
  await sheet.waitFor();
});

describe('a sheet', () => {
  // Opens the sheet and waits until it rests, so that the first `position` is the place to which
  // it has to return. The cancel button is measured because it moves with the sheet.
  async function openSheet() {
    const { page, tapButton } = await openGallery();
    await tapButton('Sheet');
    const sheet = page.getByRole('dialog');
    const cancelButton = sheet.getByText(zh.cancel);
    await cancelButton.waitFor();
    await untilStill(page);
    return { page, sheet, position: () => cancelButton.boundingBox() };
  }

  it('closes after a quick swipe down', async () => {
    const { page, sheet } = await openSheet();
    await drag(page, [180, 720], [180, 800], { steps: 4 });
    await sheet.waitFor({ state: 'detached' });
  });

  it('slides back after a short and slow drag', async () => {
    const { page, position } = await openSheet();
    const positionBefore = await position();
    await drag(page, [180, 720], [180, 745], { steps: 20 });
    await expect.poll(position).toEqual(positionBefore);
  });

  it('stops following the mouse when the mouse button is released outside the sheet', async () => {
    const { page, position } = await openSheet();
    const positionBefore = await position();
    await page.mouse.move(180, 720);
    await page.mouse.down();
    await page.mouse.move(180, 100);
    await page.mouse.up();
    // No button is pressed from here on. A sheet that missed the release would follow these moves
    // and end up away from `positionBefore`.
    await page.mouse.move(180, 725);
    await page.mouse.move(180, 745);
    expect(await position()).toEqual(positionBefore);
  });
});

it('a slow tap outside a sheet closes the sheet without pressing the button under the finger', async () => {
  const { page, tapButton } = await openGallery();
  await tapButton('Sheet');
  const sheet = page.getByRole('dialog');
  await sheet.waitFor();
  const buttonBelow = page.getByRole('button', { name: 'Toast', exact: true, includeHidden: true });
  const { x, y } = (await buttonBelow.boundingBox())!;
  // Start and end are the same point inside the button's area, so this is a press of 400 ms
  // without movement. If the sheet vanished at the first touch, the release could reach the button
  // and show its toast.
  await drag(page, [x + 20, y + 20], [x + 20, y + 20], { steps: 1, holdMs: 400 });
  await sheet.waitFor({ state: 'detached' });
  expect(await page.getByTestId('toast').count()).toBe(0);
});

it('a tap outside a sheet can’t close the sheet until its opening animation has ended', async () => {
  const { page, tapButton } = await openGallery();
  await page.addStyleTag({ content: '[role=dialog] { --duration: 1500ms !important }' });
  await tapButton('Sheet');
  const sheet = page.getByRole('dialog');
  // As long as there is no animation, this is NaN, which isn't greater than 300, so the poll below
  // goes on.
  const openingTimeMs = () => sheet.evaluate((view) => Number(view.getAnimations()[0]?.currentTime));
  // Wait, because a tap right after the previous one would count as a double tap.
  await expect.poll(openingTimeMs).toBeGreaterThan(300);
  await page.touchscreen.tap(100, 100);
  await untilStill(page);
  expect(await sheet.getAttribute('data-motion')).toBe('enter');
  await page.touchscreen.tap(100, 100);
  await sheet.waitFor({ state: 'detached' });
});

it('a double tap that opens a dialog doesn’t press a button in the dialog', async () => {
  const { page } = await openGallery();
  const opener = page.getByRole('button', { name: 'Confirm', exact: true });
  // Scroll the button to where the dialog's buttons will appear.
  await opener.evaluate((button) => {
    // The button is centered together with this margin, so 40 pixels above it put its center 20
    // pixels below the middle of the scrolled area.
    button.style.scrollMarginTop = '40px';
    button.scrollIntoView({ block: 'center' });
  });
  const { x, y, width, height } = (await opener.boundingBox())!;
  const center = [x + width / 2, y + height / 2] as const;
  const dialog = page.getByRole('dialog');
  // Taps one spot twice, `pauseMs` apart, and expects the dialog to be open. The third tap then
  // closes it, which shows that a tap on this spot does have an effect and that the second one was
  // ignored.
  const expectDoubleTapToOpen = async (pauseMs: number) => {
    const firstTap = page.touchscreen.tap(...center);
    await page.waitForTimeout(pauseMs);
    await Promise.all([firstTap, page.touchscreen.tap(...center)]);
    await untilStill(page);
    expect(await dialog.count()).toBe(1);
    await page.touchscreen.tap(...center);
    await dialog.waitFor({ state: 'detached' });
  };
  await expectDoubleTapToOpen(100);
  // Simulate a slow phone, on which the second tap comes before the dialog has appeared.
  await opener.evaluate((button) =>
    button.addEventListener('click', () =>
      requestAnimationFrame(() => {
        // Blocks the page for 600 ms after the click, longer than the pause of 400 ms, so the
        // second tap arrives before the page can react.
        for (const end = performance.now() + 600; performance.now() < end; );
      }),
    ),
  );
  // Keeps the last tap of the first round from forming a double tap with the first tap of the next
  // round.
  const userPauseMs = 600;
  await page.waitForTimeout(userPauseMs);
  await expectDoubleTapToOpen(400);
});

describe('the open drawer', () => {
  async function openDrawer() {
    const { page, tapButton } = await openGallery();
    await tapButton('Drawer');
    await tapButton('Toggle');
    const drawer = page.getByRole('navigation');
    const left = async () => (await drawer.boundingBox())?.x;
    await expect.poll(left).toBe(0);
    return { page, left };
  }

  it('closes after a long swipe', async () => {
    const { page, left } = await openDrawer();
    // These 190 pixels are enough to close the drawer, which then rests outside the left edge of
    // the screen. The 70 pixels in the next test aren't.
    await drag(page, [250, 400], [60, 400], { restMs: 200 });
    await expect.poll(left).toBe(-299);
  });

  it('stays open after a short swipe', async () => {
    const { page, left } = await openDrawer();
    await drag(page, [200, 400], [130, 400], { restMs: 200 });
    await expect.poll(left).toBe(0);
  });

  it('stays open if the phone uses the swipe for its own back gesture', async () => {
    const { page, left } = await openDrawer();
    // The touch ends as canceled, not lifted, so the app has to drop the swipe.
    await drag(page, [370, 400], [310, 400], { steps: 2, isCanceled: true });
    await expect.poll(left).toBe(0);
  });

  it('closes when the user presses the back button, without closing the page', async () => {
    const { page, left } = await openDrawer();
    await page.goBack();
    await expect.poll(left).not.toBe(0);
    await page.getByText('Main').waitFor();
  });
});

describe('a photo in the viewer', () => {
  async function openPhoto() {
    const { page, tapButton } = await openGallery();
    await tapButton('Pictures');
    const photo = page.locator('[data-testid=viewer] [data-shown=true] img');
    await photo.waitFor();
    await untilStill(page);
    const position = async () => (await photo.boundingBox())!;
    // The second tap doesn't wait for the first to finish, so that the two are close enough to
    // count as a double tap.
    const doubleTap = async () => {
      await Promise.all([page.touchscreen.tap(188, 400), page.touchscreen.tap(188, 400)]);
      await untilStill(page);
    };
    return { page, position, doubleTap };
  }

  it('is enlarged by a double tap, and returns to its size after another one', async () => {
    const { position, doubleTap } = await openPhoto();
    const { width } = await position();
    await doubleTap();
    expect((await position()).width).toBeCloseTo(2 * width, 0);
    await doubleTap();
    expect((await position()).width).toBeCloseTo(width, 0);
  });

  it('follows the finger while it is enlarged, instead of making room for the next photo', async () => {
    const { page, position, doubleTap } = await openPhoto();
    await doubleTap();
    const { x, width } = await position();
    await drag(page, [250, 400], [170, 400], { restMs: 150 });
    await untilStill(page);
    const moved = await position();
    expect(moved.width).toBeCloseTo(width, 0);
    // The finger moves 250 - 170 = 80 pixels to the left. The photo may lag behind by less than 20
    // pixels, but not run ahead.
    expect(x - moved.x).toBeGreaterThan(60);
    expect(x - moved.x).toBeLessThan(81);
  });
});

it('a tile in a sortable grid can be dragged only after a long press', async () => {
  const { page, tapButton } = await openGallery();
  await tapButton('Reorder');
  const order = async () => (await page.getByTestId('reorder').innerText()).replace(/\s/g, '');
  await page.getByTestId('reorder').waitFor();
  await untilStill(page);
  await drag(page, [60, 110], [200, 250]);
  expect(await order()).toBe('ABCDEFG');
  // During the drag, the palm of the user's hand touches another tile.
  const halfway = () =>
    page.getByText('D', { exact: true }).evaluate((tile) => {
      // The id 99 marks a second pointer. Its `pointerup` must not end the drag of the first one.
      const palm = { pointerId: 99, bubbles: true };
      for (const type of ['pointerdown', 'pointerup']) tile.dispatchEvent(new PointerEvent(type, palm));
    });
  const holdUntil = () => page.locator('[data-dragged]').waitFor();
  // The finger stays in place until a tile is marked as dragged, and only then moves. A goes from
  // the first place to the sixth, and B to F each move up by one.
  await drag(page, [60, 110], [315, 250], { holdUntil, halfway });
  expect(await order()).toBe('BCDEFAG');
});

it('a text field with a length limit never cuts a flag emoji in half', async () => {
  const { page } = await openGallery({ permissions: ['clipboard-read', 'clipboard-write'] });
  const field = page.getByLabel('Lines');
  await field.fill('a'.repeat(17));
  await field.focus();
  await page.keyboard.press('End');
  // The field holds 20 UTF-16 units, and a flag takes 4, two for each of its two symbols. 17 + 4 =
  // 21 is too long, and a plain cut at 20 would leave a broken flag, so all of it has to be
  // dropped.
  await page.keyboard.insertText('🇹🇷');
  expect(await field.inputValue()).toBe('a'.repeat(17));
  await page.evaluate(() => navigator.clipboard.writeText('b🇹🇷'));
  await page.keyboard.press('Control+v');
  expect(await field.inputValue()).toBe(`${'a'.repeat(17)}b`);
  await page.keyboard.type('cde');
  // The pasted b was the 18th unit. Now c and d fill the field up to 20, and e no longer fits.
  expect(await field.inputValue()).toBe(`${'a'.repeat(17)}bcd`);
  await page.keyboard.press('Control+z');
  expect((await field.inputValue()).length).toBeLessThan(20);
});
