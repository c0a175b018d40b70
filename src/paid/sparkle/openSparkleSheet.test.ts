/*
 * Checks that two calls in quick succession open a single layer. The fake server holds back its
 * replies until the test releases them, so the second call arrives while the status is still
 * loading.
 */
import type { ConnectRouter } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { Call } from '@/api/schema/gen/sns/v1/sns_pb';
import { navigator } from '@/app/navigation/Navigator';
import { startTestApp } from '@/test/startTestApp';
import { openSparkleSheet } from './openSparkleSheet';

it('a double tap opens the offer of a Sparkle (a paid promotion) only once', async () => {
  const responses: (() => void)[] = [];
  const backEnd = (router: ConnectRouter) =>
    router.service(Call, {
      getCallInfoByUser: () => new Promise((resolve) => responses.push(() => resolve({ hasCalling: false }))),
    });
  const { services } = await startTestApp({
    preferences: { token: 'token-7', first_open: true },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd,
  });
  const opening = [openSparkleSheet(services), openSparkleSheet(services)];
  await vi.waitFor(() => expect(responses.length).toBeGreaterThan(0));
  for (const respond of responses) respond();
  await vi.waitFor(() => expect(navigator.openLayers).toHaveLength(1));
  // `openSparkleSheet` waits for its layer to close, so `opening` can't settle before this.
  navigator.close();
  await Promise.all(opening);
  expect(navigator.openLayers).toEqual([]);
});
