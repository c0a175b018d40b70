import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useRef } from 'react';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { Icon } from '@/ui_kit/images/Icon';
import { useObjectUrl } from '@/ui_kit/images/useObjectUrl';
import { formatVideoDuration } from '../album/formatVideoDuration';
import styles from './TrimBar.module.css';
import { TRIM_FRAMES, type VideoEditController } from './VideoEditController';

interface TrimBarProps {
  editor: VideoEditController;
  video: RefObject<HTMLVideoElement | null>;
}

const toPercent = (share: number) => `${share * 100}%`;

/** Shows the whole video as a strip of frames, with a handle at either end of the clip. */
export const TrimBar = observer(function TrimBar({ editor, video }: TrimBarProps) {
  const { start, end, duration } = editor.clip;
  const bar = useRef<HTMLDivElement>(null);
  const playhead = useRef<HTMLDivElement>(null);
  usePlayhead(playhead, editor, video);
  useEffect(() => trackDrags(bar.current!, editor, video.current!), [editor, video]);
  return (
    <div className={styles.trim}>
      <div ref={bar} className={styles.bar} data-testid="trim_bar">
        <div className={styles.strip} style={{ gridTemplateColumns: `repeat(${TRIM_FRAMES}, 1fr)` }}>
          {editor.trimFrames.map((frame, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they only ever grow in number
            <Frame key={index} file={frame} />
          ))}
        </div>
        <div className={styles.left} style={{ width: toPercent(start / duration) }} />
        <div className={styles.right} style={{ left: toPercent(end / duration) }} />
        <div
          className={styles.clip}
          style={{ left: toPercent(start / duration), right: toPercent(1 - end / duration) }}
        >
          <p className={styles.times} data-late={start > duration / 2}>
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
        <div ref={playhead} className={styles.playhead} />
      </div>
    </div>
  );
});

function Frame({ file }: { file: Blob }) {
  return <img src={useObjectUrl(file)} alt="" draggable={false} />;
}

/** Moves the playhead with the video, and stops the video at the end of the clip. */
function usePlayhead(
  playhead: RefObject<HTMLElement | null>,
  editor: VideoEditController,
  video: RefObject<HTMLVideoElement | null>,
): void {
  const { clip, isPlaying } = editor;
  useEffect(() => {
    const player = video.current!;
    const movePlayhead = () => {
      playhead.current!.style.left = toPercent(player.currentTime / clip.duration);
    };
    player.addEventListener('seeking', movePlayhead);
    let frame = 0;
    const trackPlayer = () => {
      movePlayhead();
      if (clip.contains(player.currentTime)) frame = requestAnimationFrame(trackPlayer);
      else editor.setPlaying(false);
    };
    // Wait for the next frame, because the player may still have to seek to the clip's start.
    if (isPlaying) frame = requestAnimationFrame(trackPlayer);
    return () => {
      player.removeEventListener('seeking', movePlayhead);
      cancelAnimationFrame(frame);
    };
  }, [playhead, editor, clip, video, isPlaying]);
}

/**
 * Lets the user drag the handles at the ends of the clip, and seek by dragging anywhere else. Returns a
 * disposer.
 */
function trackDrags(bar: HTMLElement, editor: VideoEditController, player: HTMLVideoElement): () => void {
  const { clip } = editor;
  let handle: 'start' | 'end' | undefined;
  let startTime = 0;
  return addDragListener(bar, {
    onStart: ({ x }, target) => {
      handle = target.closest<HTMLElement>('[data-handle]')?.dataset.handle as typeof handle;
      startTime = handle ? clip[handle] : player.currentTime;
      // A vertical movement selects nothing, so it shouldn't stop the video.
      const isVertical = x === 0;
      return !isVertical;
    },
    onMove: ({ x }) => {
      if (editor.isCutting) return;
      const time = startTime + (x / bar.clientWidth) * clip.duration;
      if (handle === 'start') clip.setStart(time);
      if (handle === 'end') clip.setEnd(time);
      editor.setPlaying(false);
      player.currentTime = handle ? clip[handle] : Math.min(Math.max(time, clip.start), clip.end);
    },
    onEnd: () => {},
  });
}
