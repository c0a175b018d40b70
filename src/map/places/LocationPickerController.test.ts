/*
 * Runs the location picker in a test app, with a phone that can't be located and with a city
 * lookup whose reply is held back. `openController` supplies the abort signal, and `end` stands
 * for the user closing the picker. The checks follow the controller from locating to `finish`, the
 * toast or the city.
 */
import { describe, expect, it, vi } from 'vitest';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { createDeferred } from '@/app/createDeferred';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/test/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { LocationPickerController } from './LocationPickerController';

describe('the location picker on a phone that can’t determine its position', () => {
  async function open() {
    const { services } = await startTestApp({ isLocatable: false });
    const finish = vi.fn();
    const page = openController((signal) => new LocationPickerController(services, signal, finish));
    return { ...page, finish, services };
  }

  it('closes and asks the user to allow access to the location', async () => {
    const { finish } = await open();
    await vi.waitFor(() => expect(finish).toHaveBeenCalledWith());
    expect(overlay.toast?.text).toBe('请开启定位权限');
  });

  it('shows no error message if the user has already closed the picker', async () => {
    // The overlay is shared between the tests, so an earlier toast would otherwise fail the last
    // check.
    overlay.closeToast();
    const { end, finish, services } = await open();
    end();
    await services.location.locate();
    // Gives the picker's own continuation after `locate` a full turn of the event loop. Without
    // it, the two negative checks could pass too early.
    await new Promise(setImmediate);
    expect(finish).not.toHaveBeenCalled();
    expect(overlay.toast).toBeUndefined();
  });
});

it('the location picker shows the city of the current position, not the stored city', async () => {
  const reply = createDeferred<{ cityName: string }>();
  const { services } = await startTestApp({
    preferences: { location_latitude: 39.9, location_longtitude: 116.4, location_city: '上海' },
    backEnd: (router) =>
      router.service(Online, {
        getCityByGeo: () => reply.promise,
      }),
  });
  const { controller: picker, end } = openController(
    (signal) => new LocationPickerController(services, signal, () => {}),
  );
  await vi.waitFor(() => expect(picker.position).toBeDefined());
  // The position is known but the reply is still held back, so the stored 上海 must not appear.
  expect(picker.city).toBe('');
  reply.resolve({ cityName: '北京' });
  await vi.waitFor(() => expect(picker.city).toBe('北京'));
  end();
});
