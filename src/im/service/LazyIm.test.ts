import { expect, it, vi } from 'vitest';
import type { ImSession } from '@/app/session/ImSession';
import { LazyIm } from './LazyIm';

it('a logout loads the IM client if the phone has chats, so that drafts can be saved', async () => {
  const controller = { end: vi.fn() } as unknown as ImSession;
  const ended = async (hasChats: boolean) => {
    const load = vi.fn(async () => controller);
    await new LazyIm(load, () => hasChats).end();
    return load.mock.calls.length;
  };
  expect([await ended(false), await ended(true)]).toEqual([0, 1]);
  expect(controller.end).toHaveBeenCalledOnce();
});

it('the session starts when the network returns if its code could not be loaded', async () => {
  const network = new EventTarget();
  vi.stubGlobal('window', network);
  const controller = { ensureStarted: vi.fn(async () => true) } as unknown as ImSession;
  const load = vi.fn(async () => controller).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await expect(new LazyIm(load, () => false).ensureStarted()).rejects.toThrow('Failed to fetch');
  network.dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(controller.ensureStarted).toHaveBeenCalledOnce());
  vi.unstubAllGlobals();
});
