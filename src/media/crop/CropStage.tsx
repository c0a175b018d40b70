import { observer } from 'mobx-react-lite';
import { type CSSProperties, useEffect, useRef } from 'react';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { addPinchListener } from '@/ui_kit/gestures/addPinchListener';
import { usePicture } from '@/ui_kit/images/usePicture';
import type { CropController } from './CropController';
import type { CropFrame } from './CropFrame';
import styles from './CropPage.module.css';

const toPercent = (share: number) => `${share * 100}%`;

/** The picture with the crop frame over it. */
export const CropStage = observer(function CropStage({ crop }: { crop: CropController }) {
  const { frame, options, aspectRatio } = crop;
  const { src } = usePicture(options.picture.preview);
  const stage = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => trackGestures(stage.current!, box.current!, frame), [frame]);
  // `CropFrame` gives all lengths relative to the frame's width, but the height in CSS is relative to the
  // frame's height.
  const size = { width: toPercent(frame.size.width), height: toPercent(frame.size.height * aspectRatio) };
  return (
    <div ref={stage} className={styles.stage}>
      <div
        ref={box}
        className={styles.frame}
        data-round={options.isRound}
        style={{ '--aspect-ratio': aspectRatio } as CSSProperties}
      >
        {src && (
          <img
            className={styles.picture}
            src={src}
            alt=""
            decoding="async"
            draggable={false}
            style={{
              ...size,
              translate: `calc(-50% + ${frame.x} * 100cqw) calc(-50% + ${frame.y} * 100cqw)`,
            }}
          />
        )}
        <span className={styles.edge} />
      </div>
    </div>
  );
});

/** Moves and zooms the picture. `box` is the element that shows the frame. Returns a disposer. */
function trackGestures(stage: HTMLElement, box: HTMLElement, frame: CropFrame): () => void {
  /**
   * The drag distance that the previous event reported. Each event reports the total distance since the start
   * of the drag.
   */
  let previous = { x: 0, y: 0 };
  const stopDrags = addDragListener(stage, {
    onStart: () => {
      previous = { x: 0, y: 0 };
      return true;
    },
    onMove: ({ x, y }) => {
      frame.move((x - previous.x) / box.offsetWidth, (y - previous.y) / box.offsetWidth);
      previous = { x, y };
    },
    onEnd() {},
  });
  const stopPinches = addPinchListener(stage, {
    handlesWheel: true,
    onMove: ({ clientX, clientY, factor, movedX, movedY }) => {
      const { left, top, width, height } = box.getBoundingClientRect();
      frame.move(movedX / width, movedY / width);
      const x = clientX - (left + width / 2);
      const y = clientY - (top + height / 2);
      frame.zoomBy(factor, x / width, y / width);
    },
  });
  return () => {
    stopDrags();
    stopPinches();
  };
}
