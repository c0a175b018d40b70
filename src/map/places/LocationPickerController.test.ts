import { expect, it, vi } from 'vitest';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { LocationPickerController } from './LocationPickerController';

it('a phone without a position says so only to whoever still waits for it', async () => {
  const { services } = await startTestApp({ isLocatable: false });
  const answer = vi.fn();
  const open = () => openController((signal) => new LocationPickerController(services, signal, answer));
  open().end();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(overlay.toast).toBeUndefined();
  open();
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith());
  expect(overlay.toast?.text).toBe('请开启定位权限');
});

it('offers the city where the user is, not the one where he was at his last post', async () => {
  let answer = (_reply: { cityName: string }) => {};
  const { services } = await startTestApp({
    preferences: { location_latitude: 39.9, location_longtitude: 116.4, location_city: '上海' },
    backEnd: (router) =>
      router.service(Online, {
        getCityByGeo: () =>
          new Promise((resolve) => {
            answer = resolve;
          }),
      }),
  });
  const { controller: picker, end } = openController(
    (signal) => new LocationPickerController(services, signal, () => {}),
  );
  await vi.waitFor(() => expect(picker.position).toBeDefined());
  expect(picker.city).toBe('');
  await vi.waitFor(() => {
    answer({ cityName: '北京' });
    expect(picker.city).toBe('北京');
  });
  end();
});
