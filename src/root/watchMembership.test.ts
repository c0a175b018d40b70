/*
 * Runs the membership check against a simulated server whose reply the tests change halfway. A
 * test opens the app, moves the fake clock by the five minutes between two checks, and then looks
 * at the current user or at the recorded requests. The `membership` object connects the test to
 * the server: once `valid` is false there, the next reply reports an expired membership.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { Product } from '@/api/schema/gen/product/v1/product_pb';
import { startTestApp } from '@/test/startTestApp';
import { watchMembership } from './watchMembership';

// Timeouts aren't faked, so asynchronous work that relies on them goes on without the test moving
// the clock.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] }));
afterEach(() => void vi.useRealTimers());

let logins = 0;

/** Opens the app for a user with this membership level. Level 0 means that the user has no membership. */
async function openApp(vipLevel: number) {
  const membership = { vipLevel, valid: vipLevel > 0 };
  const app = await startTestApp({
    // Each test needs a new login, because the app limits how often it fetches the membership per login.
    preferences: { token: `token-${++logins}` },
    replies: { profile: { userId: 7, imUid: 'quon-7', vipLevel } },
    // Each reply is a copy of `membership` at the time of the request, so a later change reaches
    // the next reply, not an earlier one.
    backEnd: (router) => router.service(Product, { getMemberInfo: () => ({ ...membership }) }),
  });
  onTestFinished(watchMembership(app.services));
  return { ...app, membership, currentUser: app.services.currentUser };
}

it('the app notices within minutes that the user’s paid membership has expired', async () => {
  const { currentUser, membership } = await openApp(1);
  await vi.waitFor(() => expect(currentUser.membership.valid).toBe(true));
  membership.valid = false;
  vi.advanceTimersByTime(5 * 60_000);
  await vi.waitFor(() => expect(currentUser.isVip).toBe(false));
});

it('the app notices that the user’s paid membership has expired when the user returns', async () => {
  const { currentUser, membership, enterState } = await openApp(1);
  await vi.waitFor(() => expect(currentUser.membership.valid).toBe(true));
  enterState('hidden');
  membership.valid = false;
  vi.advanceTimersByTime(5 * 60_000);
  // The interval is stopped while the app is hidden, so the five minutes have brought no check.
  // Resuming starts one at once.
  expect(currentUser.isVip).toBe(true);
  enterState('resumed');
  await vi.waitFor(() => expect(currentUser.isVip).toBe(false));
});

it('the app requests no membership details for a user who isn’t a member', async () => {
  const { calls } = await openApp(0);
  vi.advanceTimersByTime(5 * 60_000);
  expect(calls).not.toContain('GetMemberInfo');
});
