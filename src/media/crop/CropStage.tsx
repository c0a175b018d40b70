import { observer } from 'mobx-react-lite';
import { type CSSProperties, useEffect, useRef } from 'react';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { addPinchListener } from '@/ui_kit/gestures/addPinchListener';
import { usePicture } from '@/ui_kit/images/usePicture';
import type { CropController } from './CropController';
import type { CropFrame } from './CropFrame';
import styles from './CropPage.module.css';

const percent = (share: number) => `${share * 100}%`;

/** The picture with the crop frame over it. */
export const CropStage = observer(function CropStage({ crop }: { crop: CropController }) {
  const { frame, options, aspectRatio } = crop;
  const { src } = usePicture(options.picture.preview);
  const stage = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => trackGestures(stage.current!, box.current!, frame), [frame]);
  const { width, height } = frame.size;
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
              width: percent(width),
              height: percent(height * aspectRatio),
              translate: `calc(-50% + ${frame.x} * 100cqw) calc(-50% + ${frame.y} * 100cqw)`,
            }}
          />
        )}
        <span className={styles.edge} />
      </div>
    </div>
  );
});

function trackGestures(stage: HTMLElement, box: HTMLElement, frame: CropFrame): () => void {
  let last = { x: 0, y: 0 };
  const stopDrags = addDragListener(stage, {
    onStart: () => {
      last = { x: 0, y: 0 };
      return true;
    },
    onMove: ({ x, y }) => {
      frame.move((x - last.x) / box.offsetWidth, (y - last.y) / box.offsetWidth);
      last = { x, y };
    },
    onEnd() {},
  });
  const stopPinches = addPinchListener(stage, {
    handlesWheel: true,
    onMove: ({ clientX, clientY, factor, movedX, movedY }) => {
      const { left, top, width, height } = box.getBoundingClientRect();
      frame.move(movedX / width, movedY / width);
      frame.zoomBy(factor, (clientX - left - width / 2) / width, (clientY - top - height / 2) / width);
    },
  });
  return () => {
    stopDrags();
    stopPinches();
  };
}
