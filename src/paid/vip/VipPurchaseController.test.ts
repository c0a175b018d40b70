/*
 * Checks which plan stays selected, and whether the consent to the terms survives, as the offer
 * for new users loads, fails or expires. openPage starts a test app with a fake Product service,
 * opens the controller and waits for the first load. Each test then causes another load, directly
 * or by returning to the app, and compares the result.
 */
import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { expect, it, onTestFinished, vi } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/test/startTestApp';
import { newcomerPlan, regularPlans } from './plans';
import { VipPurchaseController } from './VipPurchaseController';

const DAY_SECONDS = 86_400n;

/**
 * Opens the page and accepts the terms. Each response of the server contains the remaining seconds of the
 * offer for new users, or is an error.
 */
async function openPage(...responses: (bigint | 'unavailable')[]) {
  const backEnd = (router: ConnectRouter) =>
    router.service(Product, {
      getActivityList() {
        // Responses are used up in order: the first serves the load on opening, the next one the
        // reload in the test.
        const remainingSeconds = responses.shift()!;
        if (remainingSeconds === 'unavailable') throw new ConnectError('', Code.Unavailable);
        return { list: [{ remainingSeconds }] };
      },
    });
  const { services, enterState } = await startTestApp({
    preferences: { token: 'token-7', first_open: true },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd,
  });
  Object.assign(services.device.weChat, { isWeChatInstalled: async () => true });
  const { controller } = openController(() => new VipPurchaseController(services, () => {}));
  // The reply has not arrived yet, so there are no plans. load() sets the plans and the selected
  // plan in one action, so a defined selectedPlan means that both are ready.
  expect(controller.plans).toEqual([]);
  await expect.poll(() => controller.selectedPlan).toBeDefined();
  // This has to follow the first load, which selects a plan and thereby resets the consent to
  // false.
  controller.checkout.setAgreed(true);
  return { page: controller, enterState };
}

it('the selected membership plan stays selected when a special offer loads', async () => {
  // The first request fails, so only the regular plans appear. The offer arrives second and must
  // go to the end.
  const { page } = await openPage('unavailable', DAY_SECONDS);
  expect(page.selectedPlan).toBe(regularPlans[0]);
  await page.load();
  expect(page.plans).toEqual([...regularPlans, newcomerPlan]);
  expect(page.selectedPlan).toBe(regularPlans[0]);
  expect(page.checkout.hasAgreed).toBe(true);
});

it('the membership plans stay in the same order when the page reloads', async () => {
  // Here the offer is present from the start and leads the list. The reload finds it there and
  // keeps the order.
  const { page } = await openPage(DAY_SECONDS, DAY_SECONDS);
  await page.load();
  expect(page.plans).toEqual([newcomerPlan, ...regularPlans]);
});

it('a selected special offer stays selected if the offers fail to reload', async () => {
  // The failed reload falls back to the cached first reply, in which the offer still has a day
  // left.
  const { page } = await openPage(DAY_SECONDS, 'unavailable');
  await page.load();
  expect(page.selectedPlan).toBe(newcomerPlan);
  expect(page.checkout.hasAgreed).toBe(true);
});

it('the user has to accept the terms again when the selected offer expires', async () => {
  // With 0 seconds left the offer drops out of the plans, so the controller selects the first
  // regular plan and clears the consent.
  const { page } = await openPage(DAY_SECONDS, 0n);
  expect(page.selectedPlan).toBe(newcomerPlan);
  await page.load();
  expect(page.selectedPlan).toBe(regularPlans[0]);
  expect(page.checkout.hasAgreed).toBe(false);
});

it('an expired special offer disappears when the user returns to the app after a while', async () => {
  const { page, enterState } = await openPage(DAY_SECONDS, 0n);
  expect(page.plans).toContain(newcomerPlan);
  enterState('hidden');
  // This test does not call load() itself. Moving the clock on by 24 hours while the app is hidden
  // makes the data outdated, so resuming triggers the reload.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 24 * 60 * 60_000);
  // Restores the real clock even if the test fails, so that later tests are not affected.
  onTestFinished(() => clock.mockRestore());
  enterState('resumed');
  await expect.poll(() => page.plans).toEqual(regularPlans);
});
