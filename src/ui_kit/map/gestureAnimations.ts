import type { SpeedMeter } from '../gestures/SpeedMeter';
import type { MapCamera } from './MapCamera';
import type { WorldPoint } from './mercator';

/** After a fast drag, the map continues to glide. Within this time, it loses two thirds of its speed. */
const GLIDE_SECONDS = 0.3;
/** The map stops gliding below this speed, in pixels per second. */
const MIN_GLIDE_SPEED = 15;
const ZOOM_IN_SECONDS = 0.25;

/**
 * Moves the map on after a drag, more and more slowly. Reports the map's speed in pixels per second, and 0 at
 * the end. Resolves when the map stops.
 */
export async function glide(
  camera: MapCamera,
  { speed, lastPosition }: SpeedMeter,
  onSpeedChange: (speed: number) => void,
): Promise<void> {
  const startSpeed = Math.hypot(speed.x, speed.y);
  if (!lastPosition || startSpeed <= MIN_GLIDE_SPEED) return;
  const point = camera.pointAt(lastPosition.x, lastPosition.y);
  onSpeedChange(startSpeed);
  await camera.animate((seconds) => {
    const remainingShare = Math.exp(-seconds / GLIDE_SECONDS);
    const distance = GLIDE_SECONDS * (1 - remainingShare);
    const x = lastPosition.x + speed.x * distance;
    const y = lastPosition.y + speed.y * distance;
    camera.setView(camera.viewWithPointAt(point, x, y), 'gesture');
    const currentSpeed = startSpeed * remainingShare;
    onSpeedChange(currentSpeed);
    return currentSpeed > MIN_GLIDE_SPEED;
  });
  onSpeedChange(0);
}

/** Zooms in by one level. The point stays at `x` and `y`, in pixels from the map's upper left corner. */
export function zoomIn(camera: MapCamera, point: WorldPoint, x: number, y: number): Promise<void> {
  const startZoom = camera.zoom;
  return camera.animate((seconds) => {
    const share = Math.min(seconds / ZOOM_IN_SECONDS, 1);
    const easedShare = 1 - (1 - share) ** 3;
    camera.setView(camera.viewWithPointAt(point, x, y, startZoom + easedShare), 'gesture');
    return share < 1;
  });
}
