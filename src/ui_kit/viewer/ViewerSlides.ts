import { when } from 'mobx';
import { display } from '@/device/display';
import { addDragListener } from '../gestures/addDragListener';
import type { Drag } from '../gestures/DragRecognizer';
import { measureThumbnailZoom, type ThumbnailZoom } from './measureThumbnailZoom';
import type { Viewer } from './Viewer';

/** The distance between two slides. It must be the same as in the style sheet. */
const GAP_PX = 16;

/** A longer or faster vertical drag closes the viewer. The speed is in pixels per second. */
const CLOSE_DISTANCE_PX = 100;
const CLOSE_SPEED = 900;
/** Dragging the first slide to the right closes the viewer after this share of the width. */
const SWIPE_BACK_SHARE = 0.4;
/** A horizontal drag turns to the next slide after this share of the width, or if it is fast. */
const TURN_SHARE = 0.5;
/** In pixels per second. */
const TURN_SPEED = 400;
/** During a drag that closes the viewer, the background fades over this share of the height or width. */
const VERTICAL_FADE_SHARE = 0.5;
const HORIZONTAL_FADE_SHARE = 0.8;
/** The controls fade sooner than the background. */
const CONTROLS_FADE_DISTANCE_PX = 100;
/** Beyond the last slide, the finger has to move this many times as far as the slides. */
const RESISTANCE = 3;

const MOVE_EASING = 'cubic-bezier(0.215, 0.61, 0.355, 1)';
const ZOOM_EASING = 'cubic-bezier(0.3, 0.1, 0.1, 1)';
const ZOOM_MS = 260;
const FADE_IN_MS = 150;
const FADE_OUT_MS = 200;
const MOVE_BACK_MS = 220;
const SLIDE_OUT_MS = 260;
/** How far a slide moves beyond the edge of the screen when it slides out. */
const SLIDE_OUT_MARGIN_PX = 80;

/** Returns the element that shows an item on the page behind the viewer. */
export type ThumbnailOf = (index: number) => Element | null | undefined;

/**
 * Moves the viewer's slides with the user's fingers and the arrow keys, and animates how the viewer opens and
 * closes. All of this changes the elements directly, because rendering with React would be too slow.
 */
export class ViewerSlides {
  private readonly track: HTMLElement;
  private readonly background: HTMLElement;
  private readonly controls: HTMLElement | null;
  private readonly disposers: (() => void)[];
  /**
   * What the latest drag does. If the drag closes the viewer, the closing animation continues its movement.
   */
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
    this.setOffset(0, 0);
    // When a page that covered the viewer closes, a new instance is created. The viewer is already open then.
    if (viewer.phase === 'new') this.animateOpening();
    this.hideThumbnail();
    this.disposers = [
      addDragListener(box, {
        onStart: (drag) => this.startDrag(drag),
        onMove: (drag) => this.moveDrag(drag),
        onEnd: (drag) => this.endDrag(drag),
      }),
      this.listenToArrowKeys(),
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

  private listenToArrowKeys(): () => void {
    const onKeyDown = ({ key }: KeyboardEvent) => {
      if (this.viewer.isClosing) return;
      if (key === 'ArrowRight') this.turnTo(this.viewer.index + 1);
      if (key === 'ArrowLeft') this.turnTo(this.viewer.index - 1);
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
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
    if (display.prefersLessMotion) await this.fadeOut();
    else if (zoom) await this.zoomOut(zoom);
    else if (this.dragAction === 'turn') await this.fadeOut();
    else await this.slideOut();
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

  /** Moves the slide out of the screen in the direction in which the user has dragged it. */
  private async slideOut(): Promise<void> {
    const { x, y } = this.getOffset();
    this.setOpacity({ background: 0, controls: 0 }, FADE_OUT_MS);
    if (this.dragAction === 'swipeBack') this.setOffset(this.width + SLIDE_OUT_MARGIN_PX, y, SLIDE_OUT_MS);
    else this.setOffset(x, Math.sign(y) * (this.height + SLIDE_OUT_MARGIN_PX), SLIDE_OUT_MS);
    await new Promise((resolve) => setTimeout(resolve, SLIDE_OUT_MS));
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
    style.transform = `translate3d(calc(${x}px - ${this.viewer.index} * (100% + ${GAP_PX}px)), ${y}px, 0)`;
  }

  /** The current offset, also in the middle of an animation. */
  private getOffset(): { x: number; y: number } {
    const { m41, m42 } = new DOMMatrix(getComputedStyle(this.track).transform);
    return { x: m41 + this.viewer.index * (this.width + GAP_PX), y: m42 };
  }

  private setOpacity(opacity: { background: number; controls: number }, durationMs = 0): void {
    const setElementOpacity = ({ style }: HTMLElement, opacity: number) => {
      style.transition = durationMs ? `opacity ${durationMs}ms ease-out` : 'none';
      style.opacity = String(Math.max(opacity, 0));
    };
    setElementOpacity(this.background, opacity.background);
    if (this.controls) setElementOpacity(this.controls, opacity.controls);
  }

  private moveBack(): void {
    this.setOffset(0, 0, MOVE_BACK_MS);
    this.setOpacity({ background: 1, controls: 1 }, MOVE_BACK_MS);
  }

  private turnTo(index: number): void {
    const { viewer } = this;
    const { x, y } = this.getOffset();
    const previous = viewer.index;
    viewer.show(index);
    // The offset is now relative to another slide. Set it so that nothing moves on the screen.
    this.setOffset(x + (viewer.index - previous) * (this.width + GAP_PX), y);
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
    const isBeyondFirst = viewer.index === 0 && x > 0 && this.dragStart.x >= 0;
    if (!isHorizontal) this.dragAction = 'close';
    else this.dragAction = isBeyondFirst ? 'swipeBack' : 'turn';
    return true;
  }

  private moveDrag(drag: Drag): void {
    const x = this.dragStart.x + drag.x;
    const y = this.dragStart.y + drag.y;
    if (this.dragAction === 'close') {
      this.setOffset(0, y);
      this.setOpacity({
        background: 1 - Math.abs(y) / (this.height * VERTICAL_FADE_SHARE),
        controls: 1 - Math.abs(y) / CONTROLS_FADE_DISTANCE_PX,
      });
    } else if (this.dragAction === 'swipeBack') {
      this.setOffset(Math.max(x, 0), 0);
      this.setOpacity({
        background: 1 - x / (this.width * HORIZONTAL_FADE_SHARE),
        controls: 1 - x / CONTROLS_FADE_DISTANCE_PX,
      });
    } else {
      const isBeyondLast = this.viewer.index === this.viewer.items.length - 1 && x < 0;
      this.setOffset(isBeyondLast ? x / RESISTANCE : x, 0);
    }
  }

  private endDrag(drag: Drag): void {
    const x = this.dragStart.x + drag.x;
    const y = this.dragStart.y + drag.y;
    if (this.dragAction === 'turn') {
      const isFast = Math.abs(drag.speedX) > TURN_SPEED && Math.sign(drag.speedX) === Math.sign(x);
      const isTurned = isFast || Math.abs(x) > this.width * TURN_SHARE;
      this.turnTo(this.viewer.index - (isTurned ? Math.sign(x) : 0));
      return;
    }
    const isDraggedOut =
      this.dragAction === 'close'
        ? Math.abs(y) > CLOSE_DISTANCE_PX || Math.abs(drag.speedY) > CLOSE_SPEED
        : x > this.width * SWIPE_BACK_SHARE;
    if (isDraggedOut) {
      void this.viewer.close();
    } else {
      this.dragAction = 'turn';
      this.moveBack();
    }
  }

  /** Hides the thumbnail of the current slide, so that the picture isn't visible twice. */
  private hideThumbnail(): void {
    this.showThumbnail();
    this.hiddenThumbnail = (this.thumbnailOf(this.viewer.index) as HTMLElement | null) ?? undefined;
    if (this.hiddenThumbnail) this.hiddenThumbnail.style.visibility = 'hidden';
  }

  private showThumbnail(): void {
    if (this.hiddenThumbnail) this.hiddenThumbnail.style.visibility = '';
  }

  /** The zoom of the current slide into its thumbnail, or undefined if the thumbnail isn't visible. */
  private thumbnailZoom(): ThumbnailZoom | undefined {
    const thumbnail = this.thumbnailOf(this.viewer.index);
    const slide = this.track.querySelector<HTMLElement>('[data-shown="true"]');
    return thumbnail && slide ? measureThumbnailZoom(this.box, slide, thumbnail) : undefined;
  }
}
