import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useRef } from 'react';
import { addDragListener } from '@/ui_kit/gestures/addDragListener';
import { Icon } from '@/ui_kit/images/Icon';
import { useObjectUrl } from '@/ui_kit/images/useObjectUrl';
import { formatVideoDuration } from '../album/formatVideoDuration';
import styles from './TrimBar.module.css';
import type { VideoEditController } from './VideoEditController';

interface TrimBarProps {
  editor: VideoEditController;
  video: RefObject<HTMLVideoElement | null>;
}

const percent = (share: number) => `${share * 100}%`;

/** The whole video as a strip, and two handles around what is taken of it. */
export const TrimBar = observer(function TrimBar({ editor, video }: TrimBarProps) {
  const { clip, backdrop, playing } = editor;
  const { start, end, duration } = clip;
  const bar = useRef<HTMLDivElement>(null);
  const line = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const player = video.current!;
    const show = () => {
      line.current!.style.left = percent(player.currentTime / duration);
    };
    player.addEventListener('seeking', show);
    let frame = 0;
    const follow = () => {
      show();
      if (!clip.holds(player.currentTime)) editor.setPlaying(false);
      else frame = requestAnimationFrame(follow);
    };
    // It has just been told to begin within the clip.
    if (playing) frame = requestAnimationFrame(follow);
    return () => {
      player.removeEventListener('seeking', show);
      cancelAnimationFrame(frame);
    };
  }, [editor, clip, duration, video, playing]);

  useEffect(() => {
    const strip = bar.current!;
    const seek = (time: number) => {
      editor.setPlaying(false);
      video.current!.currentTime = time;
    };
    let handle: 'start' | 'end' | undefined;
    let from = 0;
    return addDragListener(strip, {
      onStart: ({ x }, target) => {
        handle = target.closest<HTMLElement>('[data-handle]')?.dataset.handle as typeof handle;
        from = handle ? clip[handle] : video.current!.currentTime;
        return x !== 0;
      },
      onMove: ({ x }) => {
        // What is being cut out stays what the handles say.
        if (editor.processing) return;
        const time = from + (x / strip.clientWidth) * duration;
        if (handle === 'start') clip.setStart(time);
        if (handle === 'end') clip.setEnd(time);
        seek(handle ? clip[handle] : Math.min(Math.max(time, clip.start), clip.end));
      },
      onEnd: () => {},
    });
  }, [editor, clip, duration, video]);

  return (
    <div className={styles.trim}>
      <div ref={bar} className={styles.bar} data-testid="trim_bar">
        <div className={styles.strip}>
          {backdrop.map((frame, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they only ever grow in number
            <Frame key={index} file={frame} />
          ))}
        </div>
        <div className={styles.left} style={{ width: percent(start / duration) }} />
        <div className={styles.right} style={{ left: percent(end / duration) }} />
        <div
          className={styles.taken}
          style={{ left: percent(start / duration), right: percent(1 - end / duration) }}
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
        <div ref={line} className={styles.line} />
      </div>
    </div>
  );
});

function Frame({ file }: { file: Blob }) {
  return <img src={useObjectUrl(file)} alt="" draggable={false} />;
}
