import type { Page } from 'playwright-core';
import { control } from './backEnd';

interface Person {
  userId: number;
}

/** Sends a text message through the back end's test controls, without opening the sender's phone. */
export const say = (from: Person, to: Person, text: string) =>
  control('say', { from: from.userId, to: to.userId, text });

/**
 * Types and sends a message like a phone's keyboard, which is still composing the text when the user taps
 * Enter.
 */
export async function send(page: Page, text: string) {
  await page.getByTestId('chat_text').last().tap();
  const keyboard = await page.context().newCDPSession(page);
  const caret = { selectionStart: text.length, selectionEnd: text.length };
  await keyboard.send('Input.imeSetComposition', { text, ...caret });
  await page.keyboard.press('Enter');
}

/** The first line of each message, oldest first. */
export async function textsOf(page: Page) {
  const messages = await page.getByRole('log').last().locator('article').allInnerTexts();
  return messages.map((text) => text.split('\n')[0]);
}

/** Opens the menu of a message and taps one of its items. */
export async function chooseFromMenu(page: Page, text: string, item: string) {
  await page.getByRole('log').getByText(text, { exact: true }).last().evaluate(longPress);
  await page.getByRole('menuitem', { name: item }).tap();
}

/**
 * Does what a phone does on a long press: selects the text and sends a `contextmenu` event. Runs in the page.
 */
export function longPress(text: Element) {
  getSelection()!.selectAllChildren(text);
  const options = { pointerType: 'touch', bubbles: true, cancelable: true };
  text.dispatchEvent(new PointerEvent('contextmenu', options));
}
