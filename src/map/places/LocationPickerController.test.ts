import { expect, it, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/start/testApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { LocationPickerController } from './LocationPickerController';

it('a phone without a position says so only to whoever still waits for it', async () => {
  const { services } = await startTestApp();
  const answer = vi.fn();
  const open = () => openController(() => new LocationPickerController(services, answer));
  open().end();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(overlay.toast).toBeUndefined();
  open();
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith());
  expect(overlay.toast?.text).toBe('请开启定位权限');
});
