import { makeAutoObservable } from 'mobx';
import { type CameraAbilities, camera, type Flash } from '@/device/camera';

const FOCUS_SHOWS_MS = 5000;
const ZOOM_SHOWS_MS = 1000;

/** A place in the picture, both from 0 to 1. */
export interface Spot {
  x: number;
  y: number;
}

/** How a camera looks: how near, how bright and where to. What it can't do isn't offered. */
export class CameraLook {
  zoom = 1;
  /** Shown while it changes. */
  isZooming = false;
  /** Where the user wants it sharp and well lit; gone after a while. */
  focus?: Spot = undefined;
  /** Brighter or darker than the camera thinks right, from -1 to 1. */
  exposure = 0;
  isLocked = false;
  flash: Flash = 'off';
  private abilities: CameraAbilities = { focuses: false, flashes: ['off'] };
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

  /** Another camera begins as it thinks right. */
  begin(stream: MediaStream, abilities: CameraAbilities): void {
    this.end();
    this.stream = stream;
    this.abilities = abilities;
    this.zoom = abilities.zoom?.min ?? 1;
    this.flash = 'off';
  }

  end(): void {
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
    this.zoomTimer = setTimeout(this.hideZoom, ZOOM_SHOWS_MS);
    this.set({ zoom });
  }

  focusAt(spot: Spot): void {
    if (!this.abilities.focuses) return;
    this.focus = spot;
    this.exposure = 0;
    this.isLocked = false;
    this.set({
      pointsOfInterest: [spot],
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
    this.set({ exposureCompensation: this.exposure * (this.exposure < 0 ? -range.min : range.max) });
    if (!this.isLocked) this.hideFocusLater();
  }

  /** Keeps the light as it is, whatever comes before the camera; the mark stays as long. */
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

  private set(settings: Parameters<typeof camera.set>[1]): void {
    if (this.stream) void camera.set(this.stream, settings);
  }

  private hideFocusLater(): void {
    clearTimeout(this.focusTimer);
    this.focusTimer = setTimeout(this.hideFocus, FOCUS_SHOWS_MS);
  }

  private hideFocus(): void {
    this.focus = undefined;
  }

  private hideZoom(): void {
    this.isZooming = false;
  }
}
