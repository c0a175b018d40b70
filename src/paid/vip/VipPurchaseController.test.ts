import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/start/startTestApp';
import { newcomerPlan, plans } from './plans';
import { VipPurchaseController } from './VipPurchaseController';

/**
 * Opens the page. For each request, the server returns the next offer with these remaining seconds, or fails.
 */
async function openPage(...responses: (bigint | 'unavailable')[]) {
  const backEnd = (router: ConnectRouter) =>
    router.service(Product, {
      getActivityList() {
        const remainingSeconds = responses.shift()!;
        if (remainingSeconds === 'unavailable') throw new ConnectError('', Code.Unavailable);
        return { list: [{ remainingSeconds }] };
      },
    });
  const { services } = await startTestApp({
    preferences: { token: 'token-7', first_open: true },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd,
  });
  Object.assign(services.device.weChat, { isWeChatInstalled: async () => true });
  const { controller } = openController(() => new VipPurchaseController(services, () => {}));
  expect(controller.plans).toEqual([]);
  await expect.poll(() => controller.selectedPlan).toBeDefined();
  controller.checkout.setAgreed(true);
  return controller;
}

it('an offer that loads late is added at the end, and the selected plan stays selected', async () => {
  const page = await openPage('unavailable', 86_400n);
  expect(page.selectedPlan).toBe(plans[0]);
  await page.load();
  expect(page.plans).toEqual([...plans, newcomerPlan]);
  expect([page.selectedPlan, page.checkout.hasAgreed]).toEqual([plans[0], true]);
});

it('if the selected offer expires, another plan is selected and the user has to accept the terms again', async () => {
  const page = await openPage(86_400n, 'unavailable', 0n);
  await page.load();
  expect([page.selectedPlan, page.checkout.hasAgreed]).toEqual([newcomerPlan, true]);
  await page.load();
  expect([page.selectedPlan, page.checkout.hasAgreed]).toEqual([plans[0], false]);
});
