/*
 * Tests `MapViewerController` with a fake location whose `locate` moves the user at once. The
 * checks compare the camera's center with the midpoint between the place and the user.
 */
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

/** Opens the map while the user is on the way to the place. The last known position is their home. */
function openViewer() {
  const lastPosition = observable.box<Position>(home, { deep: false });
  const moveUser = (position: Position) => runInAction(() => lastPosition.set(position));
  const location = {
    // Reads the box on each access, so that the controller's reaction notices when `moveUser`
    // changes it.
    get position() {
      return lastPosition.get();
    },
    checkPermission: async () => true,
    locate: vi.fn(() => moveUser(onTheWay)),
  };
  const { controller: viewer } = openController(() => new MapViewerController(place, location));
  const { camera } = viewer;
  const expectBothInView = (user: Position) =>
    expect(camera.center.x).toBeCloseTo((toWorld(user).x + toWorld(place).x) / 2, 9);
  return { viewer, camera, location, moveUser, expectBothInView };
}

it('the map of a place keeps both the place and the user in view when the user moves', async () => {
  const { expectBothInView } = openViewer();
  // The permission check is asynchronous, so `locate` hasn't run yet and the view still fits the
  // last known position. The center is at longitude (121.4 + 121.4737) / 2 = 121.43685, and moves
  // to 121.46685 afterwards.
  expectBothInView(home);
  await vi.waitFor(() => expectBothInView(onTheWay));
});

it('the map of a place stops following the user after the user has dragged the map', async () => {
  const { camera, expectBothInView, moveUser } = openViewer();
  await vi.waitFor(() => expectBothInView(onTheWay));
  camera.setView({ center: toWorld(elsewhere), zoom: 15 }, 'gesture');
  moveUser(home);
  expect(camera.center.x).toBe(toWorld(elsewhere).x);
});

it('the reset button on the map of a place shows the place and the user again', async () => {
  const { viewer, camera, location, moveUser, expectBothInView } = openViewer();
  await vi.waitFor(() => expectBothInView(onTheWay));
  camera.setView({ center: toWorld(elsewhere), zoom: 15 }, 'gesture');
  // Replaced before the reset, so that its two steps can be told apart: it first shows the
  // position known so far, then the newly located one.
  location.locate.mockImplementation(() => moveUser(elsewhere));
  viewer.reset();
  expectBothInView(onTheWay);
  await vi.waitFor(() => expectBothInView(elsewhere));
});
