/*
 * Checks when `LazyIm` loads the IM client, and what it passes on to it afterwards. The `load`
 * function given to the constructor returns a fake session, so the tests can delay or fail the
 * download and then inspect the calls that the session received.
 */
import { afterEach, expect, it, vi } from 'vitest';
import type { ImSession } from '@/app/session/ImSession';
import { LazyIm } from './LazyIm';

afterEach(() => void vi.unstubAllGlobals());

const fakeSession = (): ImSession => ({
  totalUnread: 0,
  syncCount: 0,
  isUsedOnOtherDevice: false,
  ensureStarted: vi.fn(async () => true),
  onAppPaused: vi.fn(),
  onAppResumed() {},
  unsentTexts: async () => '',
  end: vi.fn(async () => {}),
});

it('a logout loads the IM client if the phone has chats, so that drafts can be saved', async () => {
  const session = fakeSession();
  await new LazyIm(
    async () => session,
    () => true,
  ).end();
  expect(session.end).toHaveBeenCalledOnce();
});

it('a logout doesn’t load the IM client if the phone has no chats', async () => {
  const load = vi.fn();
  await new LazyIm(load, () => false).end();
  expect(load).not.toHaveBeenCalled();
});

it('the IM client stays paused if the user has left the app while it was loading', async () => {
  const session = fakeSession();
  let finishLoading = () => {};
  const im = new LazyIm(
    () => new Promise((resolve) => (finishLoading = () => resolve(session))),
    () => false,
  );
  const starting = im.ensureStarted();
  // No session exists yet, so `LazyIm` can only remember the pause and pass it on after loading.
  im.onAppPaused({ keepConnection: false });
  finishLoading();
  await starting;
  expect(session.onAppPaused).toHaveBeenCalledExactlyOnceWith({ keepConnection: false });
  // The order matters: a client that started before it was paused would briefly run in the
  // background.
  expect(session.onAppPaused).toHaveBeenCalledBefore(vi.mocked(session.ensureStarted));
});

it('a failed download of the IM client is repeated when the network returns', async () => {
  const network = new EventTarget();
  vi.stubGlobal('window', network);
  const session = fakeSession();
  // Only the first call fails. The caller still gets that error, while the retry waits for the
  // `online` event.
  const load = vi.fn(async () => session).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await expect(new LazyIm(load, () => false).ensureStarted()).rejects.toThrow('Failed to fetch');
  network.dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(session.ensureStarted).toHaveBeenCalledOnce());
});
