import { reaction, when } from 'mobx';
import { display } from '@/device/display';
import { measureThumbnailZoom, type ThumbnailZoom } from './measureThumbnailZoom';
import type { Viewer } from './Viewer';

/** The distance between two slides. */
export const GAP_PX = 16;

const MOVE_EASING = 'cubic-bezier(0.215, 0.61, 0.355, 1)';
const ZOOM_EASING = 'cubic-bezier(0.3, 0.1, 0.1, 1)';
const ZOOM_MS = 260;
const FADE_IN_MS = 150;
const FADE_OUT_MS = 200;
const MOVE_BACK_MS = 220;
const SLIDE_OUT_MS = 260;
/** How far a slide moves beyond the edge of the screen when it slides out. */
const SLIDE_OUT_MARGIN_PX = 80;

/** Returns an item's thumbnail on the page behind the viewer. */
export type ThumbnailOf = (index: number) => Element | null | undefined;

/**
 * Moves the elements of the viewer, and animates its opening and closing. Changes the elements directly,
 * because rendering with React would be too slow.
 */
export class ViewerStage {
  private readonly track: HTMLElement;
  private readonly background: HTMLElement;
  private readonly controls: HTMLElement | null;
  private readonly disposers: (() => void)[];
  private hiddenThumbnail?: HTMLElement;

  constructor(
    private readonly box: HTMLElement,
    private readonly viewer: Viewer,
    private readonly thumbnailOf: ThumbnailOf = () => null,
  ) {
    const find = (part: string) => box.querySelector<HTMLElement>(`[data-part="${part}"]`);
    this.track = find('track')!;
    this.background = find('background')!;
    this.controls = find('controls');
    this.setOffset(0, 0);
    // If another page has covered the viewer, a new stage is created when that page closes. The viewer is
    // already open then, so skip the opening animation.
    if (viewer.phase === 'new') this.animateOpening();
    this.disposers = [
      reaction(
        () => viewer.index,
        () => this.hideThumbnail(),
        { fireImmediately: true },
      ),
      when(
        () => viewer.phase === 'closing',
        () => void this.animateClosing(),
      ),
    ];
  }

  dispose(): void {
    for (const dispose of this.disposers) dispose();
    this.showThumbnail();
  }

  get width(): number {
    return this.box.offsetWidth;
  }

  get height(): number {
    return this.box.offsetHeight;
  }

  /** Offsets the current slide from the middle of the screen. */
  setOffset(x: number, y: number, durationMs = 0): void {
    const { style } = this.track;
    style.transition = durationMs ? `transform ${durationMs}ms ${MOVE_EASING}` : 'none';
    // The percentage keeps the slide in place when the phone is rotated.
    style.transform = `translate3d(calc(${x}px - ${this.viewer.index} * (100% + ${GAP_PX}px)), ${y}px, 0)`;
  }

  /** Returns the current offset, even during an animation. */
  getOffset(): { x: number; y: number } {
    const { m41, m42 } = new DOMMatrix(getComputedStyle(this.track).transform);
    return { x: m41 + this.viewer.index * (this.width + GAP_PX), y: m42 };
  }

  setOpacity(opacity: { background: number; controls: number }, durationMs = 0): void {
    const setElementOpacity = ({ style }: HTMLElement, opacity: number) => {
      style.transition = durationMs ? `opacity ${durationMs}ms ease-out` : 'none';
      style.opacity = String(Math.max(opacity, 0));
    };
    setElementOpacity(this.background, opacity.background);
    if (this.controls) setElementOpacity(this.controls, opacity.controls);
  }

  /** Moves the current slide back to the middle of the screen. */
  moveBack(): void {
    this.setOffset(0, 0, MOVE_BACK_MS);
    this.setOpacity({ background: 1, controls: 1 }, MOVE_BACK_MS);
  }

  /**
   * Moves the slide at `index` to the middle of the screen. If there is no such slide, the current slide
   * moves back.
   */
  turnTo(index: number): void {
    const { viewer } = this;
    const { x, y } = this.getOffset();
    const previous = viewer.index;
    viewer.show(index);
    // `viewer.index` has changed, so the offset is now relative to another slide. Adjust the offset to keep
    // the slides in place.
    this.setOffset(x + (viewer.index - previous) * (this.width + GAP_PX), y);
    // Reading the layout makes the browser apply the offset, so that the next animation starts from there.
    this.track.getBoundingClientRect();
    this.moveBack();
  }

  private animateOpening(): void {
    this.viewer.onOpeningStarted();
    const zoom = this.thumbnailZoom();
    const options = { duration: zoom ? ZOOM_MS : FADE_IN_MS, easing: ZOOM_EASING };
    this.background.animate({ opacity: [0, 1] }, options);
    this.controls?.animate({ opacity: [0, 1] }, options);
    if (zoom && !display.prefersLessMotion) zoom.slide.animate([zoom.inThumbnail, zoom.fullScreen], options);
    else this.track.animate({ opacity: [0, 1] }, options);
  }

  private async animateClosing(): Promise<void> {
    const zoom = this.thumbnailZoom();
    const { x, y } = this.getOffset();
    const isSwipedBack = this.viewer.index === 0 && x > 0;
    if (display.prefersLessMotion) await this.fadeOut();
    else if (zoom) await this.zoomOut(zoom);
    else if (y !== 0) await this.slideOut(x, Math.sign(y) * (this.height + SLIDE_OUT_MARGIN_PX));
    else if (isSwipedBack) await this.slideOut(this.width + SLIDE_OUT_MARGIN_PX, y);
    else await this.fadeOut();
    this.viewer.onClosingEnded();
  }

  private async fadeOut(): Promise<void> {
    await this.box.animate({ opacity: 0 }, { duration: FADE_OUT_MS, fill: 'forwards' }).finished;
  }

  private async zoomOut({ slide, fullScreen, inThumbnail }: ThumbnailZoom): Promise<void> {
    this.setOpacity({ background: 0, controls: 0 }, FADE_OUT_MS);
    const options = { duration: ZOOM_MS, easing: ZOOM_EASING, fill: 'forwards' } as const;
    await slide.animate([fullScreen, inThumbnail], options).finished;
  }

  /** Continues the user's drag until the slide has left the screen. */
  private async slideOut(x: number, y: number): Promise<void> {
    this.setOpacity({ background: 0, controls: 0 }, FADE_OUT_MS);
    this.setOffset(x, y, SLIDE_OUT_MS);
    await new Promise((resolve) => setTimeout(resolve, SLIDE_OUT_MS));
  }

  /** Hides the thumbnail of the current slide, so that the picture isn't visible twice. */
  private hideThumbnail(): void {
    this.showThumbnail();
    const thumbnail = this.thumbnailOf(this.viewer.index);
    if (!(thumbnail instanceof HTMLElement)) return;
    thumbnail.style.visibility = 'hidden';
    this.hiddenThumbnail = thumbnail;
  }

  private showThumbnail(): void {
    if (this.hiddenThumbnail) this.hiddenThumbnail.style.visibility = '';
    this.hiddenThumbnail = undefined;
  }

  /**
   * Returns the keyframes for the zoom between the current slide and its thumbnail, or undefined if the
   * thumbnail isn't visible.
   */
  private thumbnailZoom(): ThumbnailZoom | undefined {
    const thumbnail = this.thumbnailOf(this.viewer.index);
    const slide = this.track.querySelector<HTMLElement>('[data-shown="true"]');
    return thumbnail && slide ? measureThumbnailZoom(this.box, slide, thumbnail) : undefined;
  }
}
