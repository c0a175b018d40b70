import { makeAutoObservable } from 'mobx';
import { type CameraAbilities, type CameraConstraints, camera, type Flash } from '@/device/camera';

const FOCUS_MARK_MS = 5000;
const ZOOM_LABEL_MS = 1000;

/** A point in the camera's picture. Both coordinates are between 0 and 1. */
export interface VideoPoint {
  x: number;
  y: number;
}

/**
 * The zoom, focus, exposure and flash of a camera. Changing a setting that the camera doesn't support has no
 * effect.
 */
export class CameraSettings {
  zoom = 1;
  /** True while the zoom changes and shortly after, to show its value. */
  isZooming = false;
  /** The point that the user has tapped to focus on. Its mark disappears after a while. */
  focus?: VideoPoint = undefined;
  /** Between -1 (darkest) and 1 (brightest). 0 is the camera's automatic exposure. */
  exposure = 0;
  isLocked = false;
  flash: Flash = 'off';
  private abilities: CameraAbilities = { canFocus: false, flashes: ['off'] };
  private stream?: MediaStream;
  private focusTimer?: ReturnType<typeof setTimeout>;
  private zoomTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get hasFlash(): boolean {
    return this.abilities.flashes.length > 1;
  }

  get hasExposure(): boolean {
    return this.abilities.exposure !== undefined;
  }

  /** Switches to another camera, and resets all settings to its defaults. */
  connect(stream: MediaStream, abilities: CameraAbilities): void {
    this.disconnect();
    this.stream = stream;
    this.abilities = abilities;
    this.zoom = abilities.zoom?.min ?? 1;
    this.exposure = 0;
    this.isLocked = false;
    this.flash = 'off';
  }

  disconnect(): void {
    clearTimeout(this.focusTimer);
    clearTimeout(this.zoomTimer);
    this.hideFocus();
    this.hideZoom();
    this.stream = undefined;
  }

  zoomTo(level: number): void {
    const { zoom: range } = this.abilities;
    if (!range || range.min === range.max) return;
    const zoom = Math.min(Math.max(level, range.min), range.max);
    if (zoom === this.zoom) return;
    this.zoom = zoom;
    this.isZooming = true;
    clearTimeout(this.zoomTimer);
    this.zoomTimer = setTimeout(this.hideZoom, ZOOM_LABEL_MS);
    this.set({ zoom });
  }

  focusAt(point: VideoPoint): void {
    if (!this.abilities.canFocus) return;
    this.focus = point;
    this.exposure = 0;
    this.isLocked = false;
    this.set({
      pointsOfInterest: [point],
      focusMode: 'continuous',
      exposureMode: 'continuous',
      ...(this.hasExposure && { exposureCompensation: 0 }),
    });
    this.hideFocusLater();
  }

  setExposure(exposure: number): void {
    const { exposure: range } = this.abilities;
    if (!range) return;
    this.exposure = Math.min(Math.max(exposure, -1), 1);
    // `range.min` is negative. The range can be larger in one direction than in the other.
    const steps = this.exposure < 0 ? -range.min : range.max;
    this.set({ exposureCompensation: this.exposure * steps });
    if (!this.isLocked) this.hideFocusLater();
  }

  /** Locks or unlocks the current exposure. The focus mark stays visible while the exposure is locked. */
  toggleLock(): void {
    if (!this.focus) return;
    this.isLocked = !this.isLocked;
    this.set({ exposureMode: this.isLocked ? 'manual' : 'continuous' });
    if (this.isLocked) clearTimeout(this.focusTimer);
    else this.hideFocusLater();
  }

  nextFlash(): void {
    const { flashes } = this.abilities;
    this.flash = flashes[(flashes.indexOf(this.flash) + 1) % flashes.length]!;
    this.set({ torch: this.flash === 'torch' });
  }

  private set(constraints: CameraConstraints): void {
    if (this.stream) void camera.applySettings(this.stream, constraints);
  }

  private hideFocusLater(): void {
    clearTimeout(this.focusTimer);
    this.focusTimer = setTimeout(this.hideFocus, FOCUS_MARK_MS);
  }

  private hideFocus(): void {
    this.focus = undefined;
  }

  private hideZoom(): void {
    this.isZooming = false;
  }
}
