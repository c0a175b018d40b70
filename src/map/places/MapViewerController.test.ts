import { observable, runInAction } from 'mobx';
import { expect, it, vi } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import type { Position } from '@/device/positioning';
import { toWorld } from '@/ui_kit/map/mercator';
import { MapViewerController } from './MapViewerController';

const place = { latitude: 31.2304, longitude: 121.4737 };
const home = { latitude: 31.2, longitude: 121.4 };
const onTheWay = { latitude: 31.22, longitude: 121.46 };
const elsewhere = { latitude: 31.3, longitude: 121.3 };

it('keeps the travelling user and the place in view, unless the user has moved the map', async () => {
  const lastPosition = observable.box<Position>(home, { deep: false });
  let currentPosition = onTheWay;
  const location = {
    get position() {
      return lastPosition.get();
    },
    checkPermission: async () => true,
    locate: () => runInAction(() => lastPosition.set(currentPosition)),
  };
  const { controller: viewer } = openController(() => new MapViewerController(place, location));
  const { camera } = viewer;
  const showsBoth = (user: Position) =>
    expect(camera.centre.x).toBeCloseTo((toWorld(user).x + toWorld(place).x) / 2, 9);
  showsBoth(home);
  await vi.waitFor(() => showsBoth(onTheWay));

  camera.setView({ centre: toWorld(elsewhere), zoom: 15 }, 'gesture');
  runInAction(() => lastPosition.set(home));
  expect(camera.centre.x).toBe(toWorld(elsewhere).x);
  currentPosition = elsewhere;
  viewer.reset();
  showsBoth(home);
  await vi.waitFor(() => showsBoth(elsewhere));
});
