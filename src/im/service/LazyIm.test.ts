import { expect, it, vi } from 'vitest';
import type { ImSession } from '@/app/session/ImSession';
import { LazyIm } from './LazyIm';

it('a logout loads the IM client if the phone has chats, so that drafts can be saved', async () => {
  const controller = { end: vi.fn() } as unknown as ImSession;
  await new LazyIm(
    async () => controller,
    () => true,
  ).end();
  expect(controller.end).toHaveBeenCalledOnce();
});

it('a logout does not load the IM client if the phone has no chats', async () => {
  const load = vi.fn();
  await new LazyIm(load, () => false).end();
  expect(load).not.toHaveBeenCalled();
});

it('the IM session starts when the network returns after its code failed to load', async () => {
  const network = new EventTarget();
  vi.stubGlobal('window', network);
  const controller = { ensureStarted: vi.fn(async () => true) } as unknown as ImSession;
  const load = vi.fn(async () => controller).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await expect(new LazyIm(load, () => false).ensureStarted()).rejects.toThrow('Failed to fetch');
  network.dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(controller.ensureStarted).toHaveBeenCalledOnce());
  vi.unstubAllGlobals();
});
