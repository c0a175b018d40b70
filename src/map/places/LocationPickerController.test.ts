import { expect, it, vi } from 'vitest';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { LocationPickerController } from './LocationPickerController';

it('closes with a message when the phone finds no position, but shows none if the user has already left', async () => {
  const { services } = await startTestApp({ isLocatable: false });
  const finish = vi.fn();
  const open = () => openController((signal) => new LocationPickerController(services, signal, finish));
  open().end();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(overlay.toast).toBeUndefined();
  open();
  await vi.waitFor(() => expect(finish).toHaveBeenCalledWith());
  expect(overlay.toast?.text).toBe('请开启定位权限');
});

it('offers the user’s current city instead of the stored one from an earlier visit', async () => {
  let respond = (_reply: { cityName: string }) => {};
  const { services } = await startTestApp({
    preferences: { location_latitude: 39.9, location_longtitude: 116.4, location_city: '上海' },
    backEnd: (router) =>
      router.service(Online, {
        getCityByGeo: () =>
          new Promise((resolve) => {
            respond = resolve;
          }),
      }),
  });
  const { controller: picker, end } = openController(
    (signal) => new LocationPickerController(services, signal, () => {}),
  );
  await vi.waitFor(() => expect(picker.position).toBeDefined());
  expect(picker.city).toBe('');
  await vi.waitFor(() => {
    respond({ cityName: '北京' });
    expect(picker.city).toBe('北京');
  });
  end();
});
