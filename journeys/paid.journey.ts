import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { control, newUser } from './support/backEnd';
import { signedInPhone } from './support/signIn';

const open = (page: Page, route: string) =>
  page.evaluate((hash) => {
    location.hash = hash;
  }, route);

const vendor = (page: Page) => page.getByTestId('vendor_screen');

it('sells a membership once its terms are agreed to, and a payment that was given up costs nothing', async () => {
  const { page } = await signedInPhone({ language: 'en' }, await newUser());
  await open(page, '/me_vip_pop');
  const alipay = page.getByTestId('vip_pop').getByRole('button', { name: 'Alipay' });
  await alipay.click();
  await page.getByText('Agree to Service Terms').waitFor();
  await page.getByTestId('vip_pop').getByRole('checkbox').click();
  await alipay.click();
  await vendor(page).getByText('Cancel').click();
  await expect.poll(() => page.getByTestId('vip_pop').isVisible()).toBe(true);

  await alipay.click();
  await vendor(page).getByText('Pay now').click();
  await page.getByText('Payment Completed').waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  await open(page, '/me_vip_center');
  const hidesOnline = page.getByRole('switch', { name: 'Hide Online Status' });
  await hidesOnline.click();
  await expect.poll(() => hidesOnline.getAttribute('aria-checked')).toBe('true');
});

it('finds Sparks that were paid without an answer at the next start', async () => {
  const phone = await signedInPhone({ language: 'en' }, await newUser());
  const { page } = phone;
  await open(page, '/me_coin_center');
  await page.getByTestId('coin_center').getByRole('checkbox').click();
  await page.getByRole('button', { name: 'Top Up ¥1' }).click();
  await vendor(page).getByText('Pay, and never answer').click();
  await expect.poll(() => page.getByTestId('balance').textContent(), { timeout: 10_000 }).toBe('1');
  await phone.restart();
  await page.getByText('Payment Completed').waitFor();
});

it('runs a Sparkle for Sparks until its result', async () => {
  const user = await newUser();
  await control('sparks', { userId: user.userId, amount: 2 });
  const { page } = await signedInPhone({ language: 'en' }, user);
  await open(page, '/convo_calling');
  const start = async (option: number) => {
    await page.getByRole('button', { name: 'Sparkle Now' }).click();
    await page.getByTestId('start_sparkle').getByRole('button', { name: 'Sparkle' }).nth(option).click();
  };
  await start(2);
  await page.getByText('Insufficient Sparks').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).last().click();
  await page.getByTestId('start_sparkle').getByRole('button', { name: 'Sparkle' }).first().click();
  await page.getByText('Sparkle Activated').waitFor();
  await page.getByText(/^29:\d\d$/).waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  await expect.poll(() => page.getByRole('button', { name: 'Sparkle Now' }).count()).toBe(0);
});
