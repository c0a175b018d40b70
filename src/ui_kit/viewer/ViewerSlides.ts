import { addDragListener } from '../gestures/addDragListener';
import type { Drag } from '../gestures/DragRecognizer';
import { thumbnailKeyframes } from './thumbnailKeyframes';
import type { Viewer, ViewerMotion } from './Viewer';

/** The distance between two slides in pixels, as in the style sheet. */
const GAP = 16;

/** A vertical drag closes the viewer if it is longer (in pixels) or faster (in pixels per second) than this. */
const CLOSE_DISTANCE = 100;
const CLOSE_SPEED = 900;
/** Dragging the first slide to the right closes the viewer after this share of the width. */
const SWIPE_BACK_SHARE = 0.4;
/** A horizontal drag turns to the next slide after this share of the width, or if it is faster than this. */
const TURN_SHARE = 0.5;
const TURN_SPEED = 400;

const MOVE_EASING = 'cubic-bezier(0.215, 0.61, 0.355, 1)';
const ZOOM: KeyframeAnimationOptions = { duration: 260, easing: 'cubic-bezier(0.3, 0.1, 0.1, 1)' };

/** Returns the element that shows an item on the page below the viewer. */
export type ThumbnailOf = (index: number) => Element | null | undefined;

/**
 * Moves the viewer's slides with the user's fingers, and zooms a slide out of its thumbnail and back. All of this
 * changes the elements directly, because rendering with React would be too slow.
 */
export class ViewerSlides implements ViewerMotion {
  private readonly track: HTMLElement;
  private readonly background: HTMLElement;
  private readonly controls: HTMLElement | null;
  private readonly removeDragListener: () => void;
  private dragAction: 'turn' | 'close' | 'swipeBack' = 'turn';
  /** The offset at the start of the drag. It isn't 0 if the slides were still moving. */
  private dragStart = { x: 0, y: 0 };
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
    this.removeDragListener = addDragListener(box, {
      onStart: (drag) => this.startDrag(drag),
      onMove: (drag) => this.moveDrag(drag),
      onEnd: (drag) => this.endDrag(drag),
    });
    this.setOffset(0, 0);
    // This also runs when a page that covered the viewer has closed. The viewer is already open then.
    if (!viewer.wasOpened) this.animateOpening();
    viewer.wasOpened = true;
    this.hideThumbnail();
  }

  dispose(): void {
    this.removeDragListener();
    if (this.hiddenThumbnail) this.hiddenThumbnail.style.visibility = '';
  }

  turn(step: 1 | -1): void {
    if (!this.viewer.isClosing) this.turnTo(this.viewer.index + step);
  }

  async close(): Promise<void> {
    const zoom = this.thumbnailZoom();
    if (zoom && !prefersReducedMotion()) {
      this.setOpacity(0, 0, 200);
      await zoom.slide.animate([zoom.fullScreen, zoom.inThumbnail], { ...ZOOM, fill: 'forwards' }).finished;
    } else if (this.dragAction === 'turn' || prefersReducedMotion()) {
      await this.box.animate({ opacity: 0 }, { duration: 200, fill: 'forwards' }).finished;
    } else {
      await this.slideOut();
    }
  }

  private get width(): number {
    return this.box.offsetWidth;
  }

  private get height(): number {
    return this.box.offsetHeight;
  }

  /** Moves the current slide away from the middle of the screen. */
  private setOffset(x: number, y: number, durationMs = 0): void {
    const { style } = this.track;
    style.transition = durationMs ? `transform ${durationMs}ms ${MOVE_EASING}` : 'none';
    // The percentage keeps the slide in place when the phone is rotated.
    style.transform = `translate3d(calc(${x}px - ${this.viewer.index} * (100% + ${GAP}px)), ${y}px, 0)`;
  }

  /** The current offset, also in the middle of an animation. */
  private getOffset(): { x: number; y: number } {
    const { m41, m42 } = new DOMMatrix(getComputedStyle(this.track).transform);
    return { x: m41 + this.viewer.index * (this.width + GAP), y: m42 };
  }

  private setOpacity(background: number, controls: number, durationMs = 0): void {
    const setElementOpacity = ({ style }: HTMLElement, opacity: number) => {
      style.transition = durationMs ? `opacity ${durationMs}ms ease-out` : 'none';
      style.opacity = String(Math.max(opacity, 0));
    };
    setElementOpacity(this.background, background);
    if (this.controls) setElementOpacity(this.controls, controls);
  }

  private moveBack(): void {
    this.setOffset(0, 0, 220);
    this.setOpacity(1, 1, 220);
  }

  private turnTo(index: number): void {
    const { viewer } = this;
    const { x, y } = this.getOffset();
    const previous = viewer.index;
    viewer.show(index);
    // The offset is now relative to another slide. Set it so that nothing moves on the screen.
    this.setOffset(x + (viewer.index - previous) * (this.width + GAP), y);
    // Reading the layout makes the browser apply the offset, so that the next animation starts from there.
    this.track.getBoundingClientRect();
    this.moveBack();
    if (viewer.index !== previous) this.hideThumbnail();
  }

  private startDrag({ x, y }: Drag): boolean {
    const { viewer } = this;
    if (viewer.isClosing) return false;
    this.dragStart = this.getOffset();
    const isBetweenSlides = Math.abs(this.dragStart.x) > 1;
    const isHorizontal = isBetweenSlides || Math.abs(x) > Math.abs(y);
    const isSwipeBack = viewer.index === 0 && x > 0 && this.dragStart.x >= 0;
    this.dragAction = !isHorizontal ? 'close' : isSwipeBack ? 'swipeBack' : 'turn';
    return true;
  }

  private moveDrag(drag: Drag): void {
    const [x, y] = [this.dragStart.x + drag.x, this.dragStart.y + drag.y];
    if (this.dragAction === 'close') {
      this.setOffset(0, y);
      this.setOpacity(1 - Math.abs(y) / (this.height / 2), 1 - Math.abs(y) / 100);
    } else if (this.dragAction === 'swipeBack') {
      this.setOffset(Math.max(x, 0), 0);
      this.setOpacity(1 - x / (this.width * 0.8), 1 - x / 100);
    } else {
      const isBeyondLast = this.viewer.index === this.viewer.items.length - 1 && x < 0;
      this.setOffset(isBeyondLast ? x / 3 : x, 0);
    }
  }

  private endDrag({ x, y, speedX, speedY }: Drag): void {
    const [offsetX, offsetY] = [this.dragStart.x + x, this.dragStart.y + y];
    if (this.dragAction === 'turn') {
      const isFast = Math.abs(speedX) > TURN_SPEED && Math.sign(speedX) === Math.sign(offsetX);
      const isTurned = isFast || Math.abs(offsetX) > this.width * TURN_SHARE;
      this.turnTo(this.viewer.index - (isTurned ? Math.sign(offsetX) : 0));
      return;
    }
    const isClosed =
      this.dragAction === 'close'
        ? Math.abs(offsetY) > CLOSE_DISTANCE || Math.abs(speedY) > CLOSE_SPEED
        : offsetX > this.width * SWIPE_BACK_SHARE;
    if (isClosed) {
      void this.viewer.close();
    } else {
      this.dragAction = 'turn';
      this.moveBack();
    }
  }

  private animateOpening(): void {
    const zoom = this.thumbnailZoom();
    const options = { ...ZOOM, duration: zoom ? 260 : 150 };
    this.background.animate({ opacity: [0, 1] }, options);
    this.controls?.animate({ opacity: [0, 1] }, options);
    if (zoom && !prefersReducedMotion()) zoom.slide.animate([zoom.inThumbnail, zoom.fullScreen], options);
    else this.track.animate({ opacity: [0, 1] }, options);
  }

  /** Moves the slide out of the screen in the direction in which the user has dragged it. */
  private async slideOut(): Promise<void> {
    const { x, y } = this.getOffset();
    this.setOpacity(0, 0, 200);
    if (this.dragAction === 'swipeBack') this.setOffset(this.width + 80, y, 260);
    else this.setOffset(x, Math.sign(y) * (this.height + 80), 260);
    await new Promise((resolve) => setTimeout(resolve, 260));
  }

  /** Hides the thumbnail of the current slide, so that the picture isn't visible twice. */
  private hideThumbnail(): void {
    const thumbnail = (this.thumbnailOf(this.viewer.index) as HTMLElement | null) ?? undefined;
    if (this.hiddenThumbnail && this.hiddenThumbnail !== thumbnail)
      this.hiddenThumbnail.style.visibility = '';
    this.hiddenThumbnail = thumbnail;
    if (thumbnail) thumbnail.style.visibility = 'hidden';
  }

  /**
   * Returns the current slide with its keyframes at the thumbnail and in full size, if the thumbnail is on the
   * screen.
   */
  private thumbnailZoom() {
    const thumbnail = this.thumbnailOf(this.viewer.index);
    const slide = this.track.querySelector<HTMLElement>('[data-shown="true"]');
    const picture = slide?.querySelector('img, video') ?? thumbnail?.querySelector('img');
    if (!thumbnail || !slide || !picture) return undefined;
    const screen = this.box.getBoundingClientRect();
    const { left, top, bottom, width, height } = thumbnail.getBoundingClientRect();
    const isOnScreen = width > 0 && bottom > screen.top && top < screen.bottom;
    const size = naturalSizeOf(picture) ?? naturalSizeOf(thumbnail.querySelector('img'));
    if (!isOnScreen || !size) return undefined;
    const slideBox = slide.getBoundingClientRect();
    const target = { x: left - slideBox.left, y: top - slideBox.top, width, height };
    const radius = Number.parseFloat(getComputedStyle(thumbnail).borderTopLeftRadius) || 0;
    const screenSize = { width: this.width, height: this.height };
    return { slide, ...thumbnailKeyframes(screenSize, size, target, radius) };
  }
}

function naturalSizeOf(media: Element | null | undefined): { width: number; height: number } | undefined {
  if (media instanceof HTMLImageElement && media.naturalWidth)
    return { width: media.naturalWidth, height: media.naturalHeight };
  if (media instanceof HTMLVideoElement && media.videoWidth)
    return { width: media.videoWidth, height: media.videoHeight };
  return undefined;
}

const prefersReducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;
