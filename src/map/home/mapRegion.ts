import type { MapRegion } from '@/api/client/search';
import type { Position } from '@/device/positioning';
import type { MapCamera } from '@/ui_kit/map/MapCamera';
import { toPosition } from '@/ui_kit/map/mercator';

/** Markers that are closer to the edge of the map would be partly outside. */
export const EDGE_MARGIN_PX = 50;

export const wholeWorld: MapRegion = { latMin: -90, latMax: 90, lngMin: -180, lngMax: 180 };

export const isInRegion = (
  { latMin, latMax, lngMin, lngMax }: MapRegion,
  { latitude, longitude }: Position,
): boolean => latitude >= latMin && latitude <= latMax && longitude >= lngMin && longitude <= lngMax;

/** Returns the region that the map shows. Leaves out the edges, where markers would be partly outside. */
export function visibleRegion(camera: MapCamera): MapRegion {
  const { width, height, center, position } = camera;
  const [marginX, marginY] = [Math.min(EDGE_MARGIN_PX, width / 4), Math.min(EDGE_MARGIN_PX, height / 4)];
  const southWest = toPosition(camera.pointAt(marginX, height - marginY));
  const northEast = toPosition(camera.pointAt(width - marginX, marginY));
  // When the user scrolls around the world, the camera's longitude leaves the range from -180 to 180.
  // `excess` is the difference from the real longitude.
  const excess = toPosition(center).longitude - position.longitude;
  return {
    latMin: southWest.latitude,
    latMax: northEast.latitude,
    lngMin: southWest.longitude - excess,
    lngMax: northEast.longitude - excess,
  };
}

/** Enlarges a region around its center. */
export function scaleRegion({ latMin, latMax, lngMin, lngMax }: MapRegion, factor: number): MapRegion {
  const [addedHeight, addedWidth] = [(latMax - latMin) * (factor - 1), (lngMax - lngMin) * (factor - 1)];
  return {
    latMin: latMin - addedHeight / 2,
    latMax: latMax + addedHeight / 2,
    lngMin: lngMin - addedWidth / 2,
    lngMax: lngMax + addedWidth / 2,
  };
}
