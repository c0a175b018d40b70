/*
 * Edits a new user's profile through its text pages, wheels and pickers, and checks what is
 * stored. The tests get their helpers from openEditor, which creates an account, signs in and
 * opens the editor. Values chosen on the separate pages are collected in the editor first; `save`
 * then submits them and reads the profile as a fresh visitor, so the tests that use it compare
 * with the server's answer and not with the form. A picker or text page has to be closed before
 * `save`, which needs the editor's own button.
 */
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { Mbti } from '@/api/schema/gen/user/v1/user_pb';
import zh from '@/app/texts/zh.json';
import { newUser } from './support/backEnd';
import { drag } from './support/drag';
import { newVisitor } from './support/newVisitor';
import { openLink } from './support/openLink';
import { signedInPhone } from './support/signIn';

/** Drags a wheel down by a number of rows, or up if it's negative. */
async function dragWheel(wheel: Locator, rows: number) {
  const { x, y, height } = (await wheel.boundingBox())!;
  const middle = y + height / 2;
  // A row is 37 pixels high, so 4 rows are a drag of 148 pixels down, towards smaller values. The
  // rest at the end takes the speed out of the gesture, which would otherwise carry the wheel past
  // the intended row.
  await drag(wheel.page(), [x + 20, middle], [x + 20, middle + rows * 37], { steps: 24, restMs: 120 });
}

/** Opens the profile editor of a new user. */
async function openEditor() {
  // The space in this name is needed by the nickname test, which edits a name that the current
  // rules would refuse.
  const account = await newUser({ nickname: 'Wei Jie' });
  const { page, screenshot } = await signedInPhone({}, account);
  await openLink(page, '/me_edit_profile');
  const editor = page.getByTestId('edit_profile');
  return {
    page,
    screenshot,
    editor,
    // A row can be found by its label or by the value it shows, because both belong to the
    // button's name. The tests use this to wait for a value such as 1999-03-31.
    field: (name: string) => editor.getByRole('button', { name }),
    closePicker: () => page.getByTestId('picker').getByText(zh.done).tap(),
    /** Saves the profile and returns what another user sees. */
    async save() {
      await editor.getByRole('button', { name: zh.save }).tap();
      // The visitor must not look at the profile while the save may still be under way.
      await editor.waitFor({ state: 'detached' });
      const visitor = await newVisitor('南风');
      return visitor.viewProfile(account.userId);
    },
  };
}

it('the profile editor removes all spaces from a new nickname', async () => {
  const { page, field, save } = await openEditor();
  await field(zh.nickname).tap();
  const nicknamePage = page.getByTestId('edit_name');
  const nickname = nicknamePage.getByRole('textbox');
  // New nicknames can't contain spaces, but this user's old nickname does. The user must still be able to
  // edit it.
  await nickname.press('x');
  expect(await nickname.inputValue()).toContain('x');
  // The text has spaces at both ends and in the middle, and a tab, so trimming alone wouldn't be
  // enough to pass.
  await nickname.fill(' 小 满的\t周末 ');
  await nicknamePage.getByText(zh.done).tap();
  expect(await save()).toMatchObject({ nickname: '小满的周末' });
});

it('the profile editor asks before it discards unsaved changes', async () => {
  const { page, editor, field, save } = await openEditor();
  const cancelDiscard = () => page.getByTestId('confirm_dialog').getByText(zh.cancel).tap();
  await field(zh.bio).tap();
  const bioPage = page.getByTestId('edit_intro');
  await bioPage.getByRole('textbox').fill('周末去山里走走 #徒步 ');
  await page.goBack();
  await cancelDiscard();
  await bioPage.getByText(zh.done).tap();
  await bioPage.waitFor({ state: 'detached' });

  // The first question came from the text page. This step back is made in the editor itself, which
  // now holds the accepted but unsaved text and has to ask again.
  await page.goBack();
  await cancelDiscard();
  await editor.waitFor();
  // The space at the end survives, unlike those in a nickname.
  expect(await save()).toMatchObject({ intro: '周末去山里走走 #徒步 ' });
});

it('the birthday picker stays on day 31 when the month wheel scrolls past February', async () => {
  const { page, field, closePicker } = await openEditor();
  await field(zh.birthday).tap();
  const month = page.getByRole('spinbutton', { name: zh.month });
  const day = page.getByRole('spinbutton', { name: zh.day });
  // The month comes first, because January is what gives the day wheel a last value of 31. Both
  // wheels are polled, as they need time to turn.
  await month.press('Home');
  await expect.poll(() => month.getAttribute('aria-valuenow')).toBe('1');
  await day.press('End');
  await expect.poll(() => day.getAttribute('aria-valuenow')).toBe('31');
  // The second drag passes February on its way from January to March.
  await dragWheel(month, 4);
  await dragWheel(month, -2);
  // The first drag pulls four rows beyond January, where the wheel stops at 1, and the second adds
  // two, which gives 3. If the day were cut to fit February on the way, the result would be
  // 1999-03-28.
  await expect.poll(() => month.getAttribute('aria-valuenow')).toBe('3');
  await closePicker();
  await field('1999-03-31').waitFor();
});

it('the height, MBTI type, home and languages that a user picks appear on the public profile', async () => {
  const { page, field, closePicker, save, screenshot } = await openEditor();
  await field(zh.height).tap();
  const wheel = page.getByRole('spinbutton');
  await wheel.press('End');
  await expect.poll(() => wheel.getAttribute('aria-valuenow')).toBe('220');
  await closePicker();

  await field('MBTI').tap();
  await page.getByRole('radio', { name: zh.mbtiIntroversion }).tap();
  // Just one of the four letters is tapped, so the other three have to be preselected for the
  // button to read ISTJ.
  await page.getByText(zh.iAmType.replace('@x', 'ISTJ')).tap();

  await field(zh.residence).tap();
  for (const name of ['中国', '浙江', '杭州']) {
    // Each level of the region can open a page on top of the previous one, and `last()` picks the
    // newest. The profile keeps the last choice, 杭州.
    await page.getByTestId('choose_region').last().getByRole('button', { name, exact: true }).tap();
  }

  await field(zh.languagesSpoken).tap();
  const search = page.getByPlaceholder(zh.searchLanguages);
  await search.fill('日语');
  // The Search key closes the keyboard.
  await search.press('Enter');
  expect(await search.evaluate((field) => field === document.activeElement)).toBe(false);
  const japanese = page.getByTestId('language_picker').getByRole('button', { name: '日语' });
  // The second click of the pair must not deselect the language again.
  await japanese.dblclick({ position: { x: 40, y: 34 } });
  await page.goBack();
  await field('日语').waitFor();
  await screenshot('profile-edited');
  expect(await save()).toMatchObject({ height: 220, mbti: Mbti.ISTJ, district: '杭州', language: [88] });
});

it('the first letter beside the list of languages leads back to the chosen ones at the top', async () => {
  const { page, field } = await openEditor();
  await field(zh.languagesSpoken).tap();
  const picker = page.getByTestId('language_picker');
  await picker.getByRole('button', { name: '日语' }).tap();
  // Forced, because the strip around the letters receives the taps.
  const tapLetter = (letter: string) => picker.getByText(letter, { exact: true }).last().tap({ force: true });
  const scrollTop = () => picker.locator('[data-scroller]').evaluate((list) => list.scrollTop);
  // Scrolls away from the top first, or the final check for 0 would pass without any effect of the
  // letter A.
  await tapLetter('Z');
  await expect.poll(scrollTop).toBeGreaterThan(0);
  await tapLetter('A');
  await expect.poll(scrollTop).toBe(0);
});
