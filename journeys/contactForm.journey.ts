/*
 * Checks that the form for a contact detail keeps the user's text after a rejection and cuts text
 * that is too long. Both tests start from the same helper, which opens the form from the profile
 * card in a chat and returns locators for the form and for the row behind it.
 */
import { expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { injectFault, newUser } from './support/backEnd';
import { expectVisible } from './support/expectVisible';
import { openChat } from './support/openChat';
import { signedInPhone } from './support/signIn';

/** Opens a chat and the form for the user's WeChat name, which the user has never entered. */
async function openContactForm() {
  const [ann, bob] = await Promise.all([newUser(), newUser()]);
  const { page } = await signedInPhone({}, ann);
  await openChat(page, bob);
  await page.getByRole('button', { name: zh.more }).last().tap();
  await page.getByText(zh.profileCard).tap();
  const wechat = page.getByTestId('contact_wechat');
  await wechat.getByText(zh.add).tap();
  const form = page.getByTestId('edit_contact');
  return { ann, page, wechat, form, field: form.getByRole('textbox') };
}

it('the contact form stays open with its text if the server rejects the contact details', async () => {
  const { ann, page, form, field } = await openContactForm();
  await field.fill('xiaoman_99');
  // The fault has to be in place before the tap that sends the request.
  await injectFault(ann, '/user.v1.User/UpdateUserContact', { code: 9, message: '含有违规内容' });
  await form.getByText(zh.add).tap();
  await page.getByText('含有违规内容').waitFor();
  expect(await field.inputValue()).toBe('xiaoman_99');
});

it('the contact form enforces its length limit, even while the keyboard is composing a word', async () => {
  const { page, wechat, form, field } = await openContactForm();
  await field.fill('xiaoman_99');
  // The keyboard is still composing the last word when the user taps Enter.
  await field.press('End');
  const keyboard = await page.context().newCDPSession(page);
  // These 14 characters follow the 10 already in the field, with the caret at their end. Together
  // they make 24, of which the first 20 are expected to remain.
  const word = { text: '_and_many_more', selectionStart: 14, selectionEnd: 14 };
  await keyboard.send('Input.imeSetComposition', word);
  await page.keyboard.press('Enter');
  await form.waitFor({ state: 'detached' });
  await wechat.getByText(zh.send).tap();
  // Without `exact`, a message with all 24 characters would match too, because it contains the
  // shorter text.
  await expectVisible(page.getByRole('log').getByText('xiaoman_99_and_many_', { exact: true }));
});
