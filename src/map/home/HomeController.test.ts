import { expect, test, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { startTestApp } from '@/start/testApp';
import { HomeController } from './HomeController';

const located = { permission_location: true, location_latitude: 31.23, location_longtitude: 121.47 };

test('whoever comes back after hours finds those who are around by then', async () => {
  vi.stubGlobal('devicePixelRatio', 2);
  const { services, told, enterState } = await startTestApp({ preferences: located });
  Object.assign(services.device.positioning, { isAllowed: async () => true });
  const { controller: home, end } = openController(() => new HomeController(services));
  home.map.camera.resize(375, 812);
  home.show('near');
  const now = vi.spyOn(Date, 'now');
  const asked = async (minutesAway: number) => {
    told.length = 0;
    enterState('hidden');
    now.mockReturnValue(Date.now() + minutesAway * 60_000);
    enterState('resumed');
    await new Promise((resolve) => setTimeout(resolve, 20));
    return told.filter((call) => call === 'QueryMapHome' || call === 'QueryNearbyUser');
  };
  expect(await asked(5)).toEqual([]);
  expect(await asked(60)).toEqual(['QueryNearbyUser', 'QueryMapHome']);
  end();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});
