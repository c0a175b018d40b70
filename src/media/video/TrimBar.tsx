import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { Icon } from '@/ui_kit/images/Icon';
import { useObjectUrl } from '@/ui_kit/images/useObjectUrl';
import { formatVideoDuration } from '../album/formatVideoDuration';
import styles from './TrimBar.module.css';
import { TRIM_FRAMES, type VideoEditController } from './VideoEditController';

const toPercent = (share: number) => `${share * 100}%`;

/** Shows the whole video as a strip of frames, with a handle at either end of the clip. */
export const TrimBar = observer(function TrimBar({ editor }: { editor: VideoEditController }) {
  const { start, end, videoDuration } = editor.clip;
  const bar = useRef<HTMLDivElement>(null);
  useEffect(() => trackDrags(bar.current!, editor), [editor]);
  return (
    <div className={styles.trim}>
      <div ref={bar} className={styles.bar} data-testid="trim_bar">
        <div className={styles.strip} style={{ gridTemplateColumns: `repeat(${TRIM_FRAMES}, 1fr)` }}>
          {editor.trimFrames.map((frame, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they only ever grow in number
            <Frame key={index} file={frame} />
          ))}
        </div>
        <div className={styles.left} style={{ width: toPercent(start / videoDuration) }} />
        <div className={styles.right} style={{ left: toPercent(end / videoDuration) }} />
        <div
          className={styles.clip}
          style={{ left: toPercent(start / videoDuration), right: toPercent(1 - end / videoDuration) }}
        >
          <p className={styles.times} data-late={start > videoDuration / 2}>
            <time>{formatVideoDuration(start)}</time>
            <time>{formatVideoDuration(end)}</time>
          </p>
          <span className={styles.handle} data-handle="start">
            <Icon name="assets/images/arrow_right_filter_12.svg" width={12} color="#ffffff" />
          </span>
          <span className={styles.handle} data-handle="end">
            <Icon name="assets/images/arrow_right_filter_12.svg" width={12} color="#ffffff" />
          </span>
        </div>
        <Playhead editor={editor} />
      </div>
    </div>
  );
});

function Frame({ file }: { file: Blob }) {
  return <img src={useObjectUrl(file)} alt="" draggable={false} />;
}

/** A component of its own, because it re-renders in each frame while the video plays. */
const Playhead = observer(function Playhead({ editor }: { editor: VideoEditController }) {
  const { clip, player } = editor;
  return <div className={styles.playhead} style={{ left: toPercent(player.time / clip.videoDuration) }} />;
});

/**
 * Lets the user drag the handles at the ends of the clip, and seek by dragging anywhere else. Returns a
 * disposer.
 */
function trackDrags(bar: HTMLElement, editor: VideoEditController): () => void {
  const { clip, player } = editor;
  let handle: 'start' | 'end' | undefined;
  let startTime = 0;
  return addDragListener(bar, {
    onStart: ({ x }, target) => {
      handle = target.closest<HTMLElement>('[data-handle]')?.dataset.handle as typeof handle;
      startTime = handle ? clip[handle] : player.time;
      // A vertical movement selects nothing, so it shouldn't stop the video.
      const isVertical = x === 0;
      return !isVertical;
    },
    onMove: ({ x }) => {
      const time = startTime + (x / bar.clientWidth) * clip.videoDuration;
      if (handle) editor.moveHandle(handle, time);
      else editor.movePlayhead(time);
    },
    onEnd: () => {},
  });
}
