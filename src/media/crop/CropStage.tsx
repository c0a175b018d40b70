import { useGesture } from '@use-gesture/react';
import { observer } from 'mobx-react-lite';
import { type CSSProperties, useRef } from 'react';
import { usePicture } from '@/ui_kit/images/usePicture';
import type { CropController } from './CropController';
import styles from './CropPage.module.css';

/** So many pixels of a turned wheel double the size. */
const WHEEL_DOUBLES = 400;
const percent = (share: number) => `${share * 100}%`;

/** The picture under a frame; what lies outside is darkened. */
export const CropStage = observer(function CropStage({ crop }: { crop: CropController }) {
  const { frame, options, shape } = crop;
  const { address } = usePicture(options.picture.preview);
  const stage = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLDivElement>(null);
  /** A point of the screen as the frame counts. */
  const locate = ([x, y]: [number, number]) => {
    const { left, top, width, height } = box.current!.getBoundingClientRect();
    return [(x - left - width / 2) / width, (y - top - height / 2) / width] as const;
  };
  useGesture(
    {
      onDrag: ({ delta: [x, y], pinching }) => {
        const { width } = box.current!.getBoundingClientRect();
        if (!pinching) frame.move(x / width, y / width);
      },
      onPinch: ({ origin, movement: [scale], first, memo }) => {
        const at = locate(origin);
        const before = first ? { scale: 1, at } : memo;
        frame.move(at[0] - before.at[0], at[1] - before.at[1]);
        frame.zoomBy(scale / before.scale, ...at);
        return { scale, at };
      },
      onWheel: ({ event, delta: [, y], pinching }) => {
        if (!pinching) frame.zoomBy(2 ** (-y / WHEEL_DOUBLES), ...locate([event.clientX, event.clientY]));
      },
    },
    { target: stage, drag: { filterTaps: false }, eventOptions: { passive: false } },
  );
  const { width, height } = frame.size;
  return (
    <div ref={stage} className={styles.stage}>
      <div
        ref={box}
        className={styles.frame}
        data-round={options.round}
        style={{ '--shape': shape } as CSSProperties}
      >
        {address && (
          <img
            className={styles.picture}
            src={address}
            alt=""
            decoding="async"
            draggable={false}
            style={{
              width: percent(width),
              height: percent(height * shape),
              translate: `calc(-50% + ${frame.x} * 100cqw) calc(-50% + ${frame.y} * 100cqw)`,
            }}
          />
        )}
        <span className={styles.edge} />
      </div>
    </div>
  );
});
