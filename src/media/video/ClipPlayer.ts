import { makeAutoObservable } from 'mobx';
import { clamp } from '@/ui_kit/gestures/clamp';
import type { Clip } from './Clip';

/** The part of a video element that `ClipPlayer` uses. */
export type VideoElement = Pick<
  HTMLVideoElement,
  'play' | 'pause' | 'currentTime' | 'duration' | 'addEventListener'
>;

/** Plays the selected part of a video, and keeps the position of the playhead. */
export class ClipPlayer {
  isPlaying = false;
  /** The position of the playhead, in seconds from the start of the whole video. */
  time = 0;
  private video?: VideoElement;
  private nextFrame = 0;

  constructor(private readonly clip: Clip) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Starts to control a video element. Returns a disposer. */
  connect(video: VideoElement): () => void {
    this.video = video;
    const listeners = new AbortController();
    // The browser pauses the video at its end, and `usePauseWhenHidden` pauses it while the app is hidden.
    video.addEventListener('pause', this.pause, { signal: listeners.signal });
    return () => {
      listeners.abort();
      this.pause();
      this.video = undefined;
    };
  }

  toggle(): void {
    if (this.isPlaying) this.pause();
    else this.play();
  }

  pause(): void {
    if (!this.isPlaying) return;
    this.isPlaying = false;
    cancelAnimationFrame(this.nextFrame);
    this.video?.pause();
  }

  /** Pauses the video and shows the frame at this time, or the clip's nearest frame. */
  pauseAt(time: number): void {
    this.pause();
    this.moveTo(clamp(time, this.clip.start, this.clip.end));
  }

  private play(): void {
    const { video, clip } = this;
    if (!video) return;
    this.isPlaying = true;
    // The clip's end is rounded, so it can be later than the video's end. In that case, `contains` is still
    // true at the end, and the video would restart at 0 instead of the clip's start.
    const hasEnded = video.currentTime >= video.duration;
    if (hasEnded || !clip.contains(video.currentTime)) this.moveTo(clip.start);
    video.play().catch(this.pause);
    this.nextFrame = requestAnimationFrame(this.followVideo);
  }

  /** Moves the playhead in each frame, and pauses the video at the end of the clip. */
  private followVideo(): void {
    this.time = this.video!.currentTime;
    if (this.clip.contains(this.time)) this.nextFrame = requestAnimationFrame(this.followVideo);
    else this.pause();
  }

  private moveTo(time: number): void {
    this.time = time;
    this.video!.currentTime = time;
  }
}
