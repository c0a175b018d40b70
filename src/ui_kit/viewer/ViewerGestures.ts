import { addDragListener } from '../gestures/addDragListener';
import type { Drag } from '../gestures/DragRecognizer';
import type { Viewer } from './Viewer';
import type { ViewerStage } from './ViewerStage';

/** A longer or faster vertical drag closes the viewer. The speed is in pixels per second. */
const CLOSE_DISTANCE_PX = 100;
const CLOSE_SPEED = 900;
/** Dragging the first slide to the right by this share of the width closes the viewer. */
const SWIPE_BACK_SHARE = 0.4;
/**
 * A longer or faster horizontal drag turns to the next slide. `TURN_SHARE` is a share of the width, and
 * `TURN_SPEED` is in pixels per second.
 */
const TURN_SHARE = 0.5;
const TURN_SPEED = 400;
/** During a drag that closes the viewer, the background fades over this share of the height or width. */
const VERTICAL_FADE_SHARE = 0.5;
const HORIZONTAL_FADE_SHARE = 0.8;
/** The controls fade out over this distance, sooner than the background. */
const CONTROLS_FADE_DISTANCE_PX = 100;
/** When the user drags beyond the last slide, the slides move this many times less than the finger. */
const RESISTANCE = 3;

/**
 * Lets the user turn to another slide by dragging or with the arrow keys, and close the viewer by dragging.
 */
export class ViewerGestures {
  private readonly disposers: (() => void)[];
  /** `swipeBack` closes the viewer by dragging the first slide to the right, like a page. */
  private dragAction: 'turn' | 'close' | 'swipeBack' = 'turn';
  /** The offset at the start of the drag. It isn't 0 if the slides were still moving. */
  private dragStart = { x: 0, y: 0 };

  constructor(
    box: HTMLElement,
    private readonly viewer: Viewer,
    private readonly stage: ViewerStage,
  ) {
    const removeDragListener = addDragListener(box, {
      onStart: (drag) => this.startDrag(drag),
      onMove: (drag) => this.moveDrag(drag),
      onEnd: (drag) => this.endDrag(drag),
    });
    this.disposers = [removeDragListener, this.listenToArrowKeys()];
  }

  dispose(): void {
    for (const dispose of this.disposers) dispose();
  }

  private listenToArrowKeys(): () => void {
    const onKeyDown = ({ key, defaultPrevented }: KeyboardEvent) => {
      // A focused progress bar handles the arrow keys itself.
      if (this.viewer.isClosing || defaultPrevented) return;
      if (key === 'ArrowRight') this.stage.turnTo(this.viewer.index + 1);
      if (key === 'ArrowLeft') this.stage.turnTo(this.viewer.index - 1);
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }

  private startDrag({ x, y }: Drag): boolean {
    const { viewer } = this;
    if (viewer.isClosing) return false;
    this.dragStart = this.stage.getOffset();
    const isBetweenSlides = Math.abs(this.dragStart.x) > 1;
    const isHorizontal = isBetweenSlides || Math.abs(x) > Math.abs(y);
    const isBeyondFirst = viewer.index === 0 && x > 0 && this.dragStart.x >= 0;
    if (!isHorizontal) this.dragAction = 'close';
    else this.dragAction = isBeyondFirst ? 'swipeBack' : 'turn';
    return true;
  }

  private moveDrag(drag: Drag): void {
    const { stage, viewer } = this;
    const x = this.dragStart.x + drag.x;
    const y = this.dragStart.y + drag.y;
    switch (this.dragAction) {
      case 'close':
        stage.setOffset(0, y);
        stage.setOpacity({
          background: 1 - Math.abs(y) / (stage.height * VERTICAL_FADE_SHARE),
          controls: 1 - Math.abs(y) / CONTROLS_FADE_DISTANCE_PX,
        });
        break;
      case 'swipeBack':
        stage.setOffset(Math.max(x, 0), 0);
        stage.setOpacity({
          background: 1 - x / (stage.width * HORIZONTAL_FADE_SHARE),
          controls: 1 - x / CONTROLS_FADE_DISTANCE_PX,
        });
        break;
      case 'turn': {
        const isBeyondLast = viewer.index === viewer.items.length - 1 && x < 0;
        stage.setOffset(isBeyondLast ? x / RESISTANCE : x, 0);
      }
    }
  }

  private endDrag(drag: Drag): void {
    const x = this.dragStart.x + drag.x;
    const y = this.dragStart.y + drag.y;
    switch (this.dragAction) {
      case 'close':
        this.closeOrMoveBack(Math.abs(y) > CLOSE_DISTANCE_PX || Math.abs(drag.speedY) > CLOSE_SPEED);
        break;
      case 'swipeBack':
        this.closeOrMoveBack(x > this.stage.width * SWIPE_BACK_SHARE);
        break;
      case 'turn': {
        // Only a movement away from the middle of the screen counts as fast.
        const isFast = Math.abs(drag.speedX) > TURN_SPEED && Math.sign(drag.speedX) === Math.sign(x);
        const isTurned = isFast || Math.abs(x) > this.stage.width * TURN_SHARE;
        const direction = x < 0 ? 1 : -1;
        // Before the first and after the last slide, `turnTo` moves the current slide back.
        this.stage.turnTo(this.viewer.index + (isTurned ? direction : 0));
      }
    }
  }

  private closeOrMoveBack(isDraggedOut: boolean): void {
    if (isDraggedOut) void this.viewer.close();
    else this.stage.moveBack();
  }
}
