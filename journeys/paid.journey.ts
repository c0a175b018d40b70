/*
 * Plays purchases of memberships and Sparks, and the use of Sparks for a Sparkle. Payments go
 * through a vendor screen on which the test chooses the outcome: pay, cancel, or pay without
 * returning a result. Results are checked where users notice them, such as the balance, the badge
 * on a profile or the public list. The back end is steered directly to grant Sparks, to make a
 * request fail and to end a Sparkle early. The journeys run in English, so the buttons are found
 * by their English names.
 */
import { randomInt } from 'node:crypto';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { control, injectFault, newUser } from './support/backEnd';
import { longTimeout } from './support/longTimeout';
import { openLink } from './support/openLink';
import { signedInPhone } from './support/signIn';

const vendorScreen = (page: Page) => page.getByTestId('vendor_screen');

/** Opens the profile of a user, and returns whether it shows the member badge. */
async function seesMemberBadge(page: Page, userId: number): Promise<boolean> {
  await openLink(page, `quonapp://user?id=${userId}`);
  const profile = page.getByTestId('user_home');
  // `count` doesn't wait, so the profile has to be on the screen first. Otherwise a profile that
  // is still loading would look like one without a badge.
  await profile.getByTestId('follow').waitFor();
  const badges = await profile.getByTestId(/^vip_icon/).count();
  await page.goBack();
  // The profile must be gone before the function returns. It is called repeatedly, and the next
  // call must not read the old profile.
  await profile.waitFor({ state: 'detached' });
  return badges > 0;
}

/** Opens the page that sells memberships. */
async function openMembershipPage(page: Page) {
  await openLink(page, '/me_vip_pop');
  const membershipPage = page.getByTestId('vip_pop');
  // The locators search the page only when they are used, so `offer` can be returned before the
  // offer has loaded.
  return {
    membershipPage,
    offer: membershipPage.getByRole('button', { name: 'Newbie Deal' }),
    agreeToTerms: () => membershipPage.getByRole('checkbox').click(),
    payWithAlipay: () => membershipPage.getByRole('button', { name: 'Alipay' }).click(),
  };
}

it('a user must agree to the terms before buying a membership, and can cancel the payment', async () => {
  const { page } = await signedInPhone({ language: 'en' }, await newUser());
  const { membershipPage, agreeToTerms, payWithAlipay } = await openMembershipPage(page);
  // This first attempt is made without consent and must lead to the reminder, not to the vendor
  // screen.
  await payWithAlipay();
  await page.getByText('Agree to Service Terms').waitFor();
  await agreeToTerms();
  await payWithAlipay();
  await vendorScreen(page).getByText('Cancel').click();
  // After the cancelled payment, the user must be back on the membership page and not somewhere
  // else in the app.
  await expect.poll(() => membershipPage.isVisible()).toBe(true);
});

it('an offer that loads late is added to the memberships without being selected', async () => {
  const user = await newUser();
  const { page } = await signedInPhone({ language: 'en' }, user);
  // The first request for the offer fails, and the page repeats it.
  await injectFault(user, '/product.v1.Product/GetActivityList', { code: 14 });
  const { membershipPage, offer } = await openMembershipPage(page);
  await offer.waitFor(longTimeout);
  // This is checked after the offer has appeared, because its arrival is what could move the
  // selection away from "12 months".
  await membershipPage.getByRole('button', { name: '12 months', pressed: true }).waitFor();
});

it('other users see a paying member’s badge until the member turns the badge off', async () => {
  const member = await newUser();
  const { page } = await signedInPhone({ language: 'en' }, member);
  const { page: otherPhone } = await signedInPhone({ language: 'en' }, await newUser());
  // Each check opens the profile anew on the other phone and closes it again, so polling it also
  // picks up changes made in the meantime.
  const othersSeeBadge = () => seesMemberBadge(otherPhone, member.userId);
  const { offer, agreeToTerms, payWithAlipay } = await openMembershipPage(page);
  await agreeToTerms();
  // The offer has to be selected by hand, since it isn't the preselected membership.
  await offer.click();
  await payWithAlipay();
  await vendorScreen(page).getByText('Pay now').click();
  await page.getByText('Payment Completed').waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  await expect.poll(othersSeeBadge, longTimeout).toBe(true);

  await openLink(page, '/me_vip_center');
  const badgeSwitch = page.getByRole('switch', { name: 'VIP Badge' });
  // The switch is on although the member has never touched it: the badge is shown by default after
  // a purchase.
  expect(await badgeSwitch.getAttribute('aria-checked')).toBe('true');
  await badgeSwitch.click();
  await page.getByRole('button', { name: 'Back' }).click();
  await expect.poll(othersSeeBadge, longTimeout).toBe(false);
});

it('buying the app’s currency (Sparks) succeeds even if the payment app never answers', async () => {
  const phone = await signedInPhone({ language: 'en' }, await newUser());
  const { page } = phone;
  await openLink(page, '/me_coin_center');
  await page.getByTestId('coin_center').getByRole('checkbox').click();
  const payWithoutResult = async () => {
    await page.getByRole('button', { name: 'Top Up ¥1' }).click();
    // The payment goes through, but the app isn't told, so it has to find out the result in
    // another way.
    await vendorScreen(page).getByText('Pay, but don’t return a result').click();
  };
  const expectBalance = (sparks: string) =>
    expect.poll(() => page.getByTestId('balance').textContent(), { timeout: 10_000 }).toBe(sparks);
  await payWithoutResult();
  await expectBalance('1');
  await page.getByRole('button', { name: 'Got it' }).click();

  await payWithoutResult();
  // The balance rises from 1 to 2, so the second payment is credited before the restart. "Got it"
  // isn't tapped this time, and the app must still report the success when it starts again.
  await expectBalance('2');
  // The user closes the app before it has shown that the payment succeeded.
  await phone.restart();
  await page.getByText('Payment Completed').waitFor();
});

it('a Sparkle (a paid promotion) adds the user to a public list, and reports its results at the end', async () => {
  // The list may also contain users from other tests.
  const nickname = `Xiaoman ${randomInt(1e6)}`;
  const user = await newUser({ nickname });
  // Two Sparks are too few for the 24 hours that cost 18, and exactly enough for the 30 minutes
  // that cost 2.
  await control('sparks', { userId: user.userId, amount: 2 });
  const { page } = await signedInPhone({ language: 'en' }, user);
  await openLink(page, '/convo_calling');
  const dialog = page.getByTestId('start_sparkle').filter({ hasText: 'Start Sparkle' });
  await page.getByRole('button', { name: 'Sparkle Now' }).click();
  await dialog.getByRole('button', { name: 'Sparkle 24 Hours 18 Sparks' }).click();
  await page.getByText('Insufficient Sparks').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).last().click();
  // The second click must not get in the way of the activation. The balance covers a single
  // purchase, so a second one would have nothing left to spend.
  await dialog.getByRole('button', { name: 'Sparkle 30 Mins 2 Sparks' }).dblclick();
  await page.getByText('Sparkle Activated').waitFor();
  // Matches 29:00 to 29:59. The wait therefore ends only once the countdown has left 30:00, which
  // proves that it is running.
  await page.getByText(/^29:\d\d$/).waitFor();
  await page.getByRole('button', { name: 'Got it' }).click();
  await expect.poll(() => page.getByRole('button', { name: 'Sparkle Now' }).count()).toBe(0);
  await page.getByTestId('near_user').getByText(nickname).waitFor();

  // Ends the Sparkle at once, so the test doesn't have to wait for the 30 minutes to pass.
  await control('end', { userId: user.userId, what: 'sparkle' });
  await openLink(page, '/convo_message_call');
  await page.getByText('See results').click();
  await page.getByText('Sparkle Completed').waitFor();
  await page.getByRole('button', { name: 'Continue Sparkle' }).click();
  // The locator from the start of the journey also finds the newly opened dialog, because it
  // searches again at each use.
  await dialog.waitFor();
});
