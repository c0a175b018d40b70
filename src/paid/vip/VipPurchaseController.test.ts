import { Code, ConnectError, type ConnectRouter } from '@connectrpc/connect';
import { expect, it } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/start/startTestApp';
import { newcomerPlan, plans } from './plans';
import { VipPurchaseController } from './VipPurchaseController';

/** The page on a phone that knows of an offer; each load gets the next answer. */
async function openPage(...answers: (bigint | 'dead line')[]) {
  const backEnd = (router: ConnectRouter) =>
    router.service(Product, {
      getActivityList() {
        const remainingSeconds = answers.shift()!;
        if (remainingSeconds === 'dead line') throw new ConnectError('', Code.Unavailable);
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
  controller.checkout.agree(true);
  return controller;
}

it('leaves all cards and the choice where they are when an offer comes late', async () => {
  const page = await openPage('dead line', 86_400n);
  expect(page.selectedPlan).toBe(plans[0]);
  await page.load();
  expect(page.plans).toEqual([...plans, newcomerPlan]);
  expect([page.selectedPlan, page.checkout.hasAgreed]).toEqual([plans[0], true]);
});

it('lets nobody agree to another plan than the one he saw', async () => {
  const page = await openPage(86_400n, 'dead line', 0n);
  await page.load();
  expect([page.selectedPlan, page.checkout.hasAgreed]).toEqual([newcomerPlan, true]);
  await page.load();
  expect([page.selectedPlan, page.checkout.hasAgreed]).toEqual([plans[0], false]);
});
