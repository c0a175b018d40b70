/*
 * Checks rich text fields and collapsible texts on a gallery page in a browser, without logging in
 * to the app. The gallery is built once, when this module loads, and each test opens it through
 * openTexts on a phone of its own. Input is typed, composed or inserted into the field, and textOf
 * then turns the field's child nodes into a string, so stickers can be compared as plain text.
 * Tests about layout measure the rendered boxes instead.
 */
import { fileURLToPath } from 'node:url';
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { startHost } from '../host/hostForTests';
import { buildTestPage } from './support/buildTestPage';
import { newPhone } from './support/phone';

const gallery = buildTestPage(
  fileURLToPath(new URL('../src/ui_kit/gallery', import.meta.url)),
  'index.html',
  {
    pictures: true,
  },
);

/**
 * Starts a host for the built gallery and returns once the rich text field is visible, so callers
 * can use it at once. The clipboard permissions are needed by the tests that paste or read what
 * was copied.
 */
async function openTexts() {
  const permissions = ['clipboard-read', 'clipboard-write'];
  const { page } = await newPhone({
    address: `http://${await startHost({}, gallery)}/index.html`,
    permissions,
  });
  const field = page.getByTestId('rich_input');
  await field.waitFor();
  return { page, field };
}

/** Returns the text of a field, with stickers as "[name]". */
const textOf = (field: Locator) =>
  field.evaluate((element) =>
    [...element.childNodes]
      .map((node) => (node instanceof HTMLImageElement ? node.alt : (node.textContent ?? '')))
      .join(''),
  );

it('mentions, stickers and emojis in a text field are deleted, copied and pasted as a whole', async () => {
  const { page, field } = await openTexts();
  await field.tap();
  // The family emoji is one visible character made of three people and two invisible joiners. A
  // Backspace that removed a single code point would leave a smaller family behind.
  await page.keyboard.type('hi 👨‍👩‍👧');
  await page.keyboard.press('Backspace');
  expect(await textOf(field)).toBe('hi ');
  await page.keyboard.type('@林屿 ');
  // The arrow key moves the caret away from the end of the mention. The expected result has one
  // space after "hi", so the Backspace must remove the name together with the space that follows
  // it.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Backspace');
  expect(await textOf(field)).toBe('hi ');
  // One undo has to bring back the whole mention, just as one Backspace removed it.
  await page.keyboard.press('Control+z');
  expect(await textOf(field)).toBe('hi @林屿 ');

  await page.getByRole('button', { name: 'Emoji' }).tap();
  // The tap on the button may take the focus away. The "!" typed next must land after the new
  // sticker, not at the start of the field.
  await field.focus();
  await page.keyboard.type('!');
  expect(await textOf(field)).toBe('hi @林屿 [微笑]!');
  // A sticker must not block the context menu, which contains the "Paste" command.
  const opensMenu = (sticker: Element) =>
    sticker.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  // dispatchEvent returns false when a listener cancels the event, so true means that the menu may
  // open.
  expect(await field.locator('img').evaluate(opensMenu)).toBe(true);
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+c');
  // End drops the selection and puts the caret behind the "!". The first Backspace deletes the
  // "!", the second the whole sticker, and the copied text is then pasted after what remains.
  await page.keyboard.press('End');
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Backspace');
  expect(await textOf(field)).toBe('hi @林屿 ');
  await page.keyboard.press('Control+v');
  expect(await textOf(field)).toBe('hi @林屿 hi @林屿 [微笑]!');
});

it('a Chinese word can be composed with an input method in a rich text field', async () => {
  const { page, field } = await openTexts();
  // Playwright's keyboard can't leave a word half composed, so the test sends the browser's own
  // input method commands through the DevTools protocol.
  const keyboard = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await field.tap();
  // The typed code turns into a sticker. Home puts the caret before it and one ArrowRight steps
  // over it, so the composed word lands between the sticker and the "a".
  await page.keyboard.type('[1003]a#b ');
  await page.keyboard.press('Home');
  await page.keyboard.press('ArrowRight');
  // Each composition replaces the one before it, so only the last of the four may be left in the
  // field.
  for (const text of ['n', 'ni', "ni'h", "ni'hao"]) await compose(text);
  expect(await textOf(field)).toBe("[微笑]ni'haoa#b ");
  // Committing the word replaces the composed letters: "ni'hao" becomes "你好", and the comma typed
  // next must follow it directly.
  await keyboard.send('Input.insertText', { text: '你好' });
  await page.keyboard.type('，');
  expect(await textOf(field)).toBe('[微笑]你好，a#b ');

  // Sending a message clears the field, even while a word is being composed. The next word must still work.
  await compose('zai');
  await page.getByRole('button', { name: 'Clear' }).tap();
  expect(await textOf(field)).toBe('');
  await field.tap();
  await compose('jian');
  await keyboard.send('Input.insertText', { text: '见' });
  expect(await textOf(field)).toBe('见');

  // Phone keyboards compose every word, so Enter can come in the middle of a composition.
  for (const text of ['one', 'two']) {
    // The first Enter follows the finished "见", but the second comes while "one" is still being
    // composed. It must keep "one" and start a new line, which gives three lines with "two" still
    // in composition.
    await page.keyboard.press('Enter');
    await compose(text);
  }
  expect(await textOf(field)).toBe('见\none\ntwo');
});

it('text pasted from the phone’s keyboard keeps its line breaks', async () => {
  const { page, field } = await openTexts();
  const keyboard = await page.context().newCDPSession(page);
  await field.tap();
  await page.keyboard.type('买：');
  // This text arrives as one insertion, without key presses for its line breaks. Both breaks must
  // survive, including the empty line between them, and the "！" shows that the caret ended up
  // behind the inserted text.
  await keyboard.send('Input.insertText', { text: '米\n\n油' });
  await page.keyboard.type('！');
  expect(await textOf(field)).toBe('买：米\n\n油！');
});

it('a rich text field grows to five lines at most, and then scrolls to the line being typed', async () => {
  const { page, field } = await openTexts();
  const height = async () => Math.round((await field.boundingBox())!.height);
  const heightOfOneLine = await height();
  await field.tap();
  await page.keyboard.type('1\n2\n3');
  // Three lines are two line heights taller than one line. If one line measures 40 px and three
  // measure 80 px, a line adds 20 px, and five lines should measure 120 px.
  const lineHeight = ((await height()) - heightOfOneLine) / 2;
  // In a field that doesn't grow, the line height would come out as 0 and the comparison with five
  // lines below would pass by accident.
  expect(lineHeight).toBeGreaterThan(10);
  await page.keyboard.type('\n4\n5\n6\n7');
  const heightOfFiveLines = heightOfOneLine + 4 * lineHeight;
  // Seven lines are in the field now, but its height must stop at five. The tolerance of one pixel
  // absorbs rounding.
  expect(Math.abs((await height()) - heightOfFiveLines)).toBeLessThanOrEqual(1);
  // What remains below the visible part must be close to nothing, which means that the last line
  // is in view.
  const hiddenBelow = await field.evaluate((box) => box.scrollHeight - box.clientHeight - box.scrollTop);
  expect(hiddenBelow).toBeLessThan(2);
});

it('long texts are collapsed, and can be expanded and collapsed again', async () => {
  const { page } = await openTexts();
  // The gallery shows the same long text three times. The second one can't be collapsed again.
  const texts = page.getByTestId('folded').locator('> span');
  const [fiveLines, threeLines, twoLines, shortText] = [0, 1, 2, 3].map((index) => texts.nth(index));
  // Derives the number of visible lines from the layout: a box 60 px high with a line height of 20
  // px counts as three.
  const lineCounts = () =>
    texts.evaluateAll((all) =>
      all
        .slice(0, 4)
        .map((text) => Math.round(text.clientHeight / Number.parseFloat(getComputedStyle(text).lineHeight))),
    );
  expect(await lineCounts()).toEqual([5, 3, 2, 1]);
  expect(await shortText!.getByRole('button').count()).toBe(0);

  for (const text of [fiveLines!, threeLines!, twoLines!])
    await text.getByRole('button', { name: zh.expand }).tap();
  // Fully expanded, the long text takes six lines. The second copy stays at six in the last check
  // too, because it has no button left to tap.
  await expect.poll(lineCounts).toEqual([6, 6, 6, 1]);
  expect(await threeLines!.getByRole('button').count()).toBe(0);
  for (const text of [fiveLines!, twoLines!]) await text.getByRole('button', { name: zh.collapse }).tap();
  await expect.poll(lineCounts).toEqual([5, 6, 2, 1]);
});

it('a text that no longer fits after its font has loaded gets an “expand” button', async () => {
  const { page } = await openTexts();
  let sendFont = () => {};
  // The promise runs its callback immediately, so sendFont is already the real function when the
  // route below is set up.
  const isFontSent = new Promise<void>((resolve) => {
    sendFont = resolve;
  });
  // Holds the font back until the test calls sendFont, so the state before loading can be checked
  // without a race.
  await page.route('**/late.woff2', async (request) => {
    await isFontSent;
    await request.fulfill({
      path: 'node_modules/@fontsource-variable/inter/files/inter-latin-opsz-normal.woff2',
    });
  });
  const text = page.getByTestId('folded').locator('> span').nth(3);
  const expand = text.getByRole('button', { name: zh.expand });
  // The app has its own font for Latin letters, so the result doesn't depend on the machine's fonts.
  const fontRequest = page.waitForRequest('**/late.woff2');
  // The height is fixed at one line, so the late font can't resize the box itself. At triple size
  // its letters no longer fit, and the app has to notice that without a change of the box. The
  // wait for the request is set up first, since adding the style can trigger it at once.
  await page.addStyleTag({
    content: `
      @font-face { font-family: Late; src: url("/late.woff2"); size-adjust: 300% }
      [data-testid="folded"] > span { height: 1lh; font-family: Late, var(--font) }`,
  });
  await fontRequest;
  expect(await expand.count()).toBe(0);
  sendFont();
  await expand.waitFor();
});

it('an Arabic sentence with a Latin word runs from right to left in texts and fields', async () => {
  const { page, field } = await openTexts();
  const sentence = 'مەن Quon دا';
  await field.tap();
  await page.keyboard.insertText(sentence);
  // Compares where the first and the last character are drawn. In a text that runs from right to
  // left, the first one has the larger x.
  const runsLeft = (texts: Element[]) =>
    texts.map(({ childNodes }) => {
      const text = [...childNodes].find((node) => node.textContent?.includes('Quon'))!;
      const letter = new Range();
      const placeOf = (index: number) => {
        letter.setStart(text, index);
        letter.setEnd(text, index + 1);
        return letter.getBoundingClientRect().x;
      };
      return placeOf(0) > placeOf(text.textContent!.length - 1);
    });
  // The four values also fix in how many places the sentence has to be found.
  expect(await page.getByText(sentence).evaluateAll(runsLeft)).toEqual([true, true, true, true]);
  // The direction follows the user's words, not the name in a mention before them.
  for (const [text, isArabic] of [
    ['@مەن Quon', false],
    ['@مەن دا Quon', true],
  ] as const) {
    // Selecting everything makes the next text replace the previous one. In the first case the
    // words after the mention start with "Quon", so the text runs from left to right. In the
    // second they start with an Arabic word, so it runs from right to left.
    await page.keyboard.press('Control+a');
    await page.keyboard.insertText(text);
    expect(await field.evaluateAll(runsLeft)).toEqual([isArabic]);
  }
});

it('a tap on a link in a text opens its target', async () => {
  const { page } = await openTexts();
  await page.getByRole('link', { name: '真人认证' }).tap();
  await page.getByText('quonapp://setting/verify', { exact: true }).waitFor();
});

it('a tap on a nickname offers to copy it, and a tap elsewhere hides the offer', async () => {
  const { page, field } = await openTexts();
  const name = page.getByRole('button', { name: '林屿', exact: true });
  const copy = page.getByRole('button', { name: zh.copy, exact: true });
  await name.tap();
  await copy.waitFor();
  await field.tap();
  await copy.waitFor({ state: 'detached' });
  await name.tap();
  await copy.tap();
  // The toast is awaited before the clipboard is read, because copying takes effect
  // asynchronously.
  await page.getByTestId('toast').getByText('林屿').waitFor();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('林屿');
});
