import { autorun, makeAutoObservable } from 'mobx';
import { watchConnection } from './watchConnection';

/** The part of a video element that `Playback` uses. */
export type Player = Pick<
  HTMLVideoElement,
  | 'play'
  | 'pause'
  | 'paused'
  | 'load'
  | 'src'
  | 'error'
  | 'muted'
  | 'playbackRate'
  | 'currentTime'
  | 'duration'
  | 'addEventListener'
>;

interface PlaybackOptions {
  /** Where the video starts, in seconds. */
  start?: number;
}

/**
 * Controls a video element, which is called the player. While another page covers the video, the player is
 * disconnected, and this object keeps the position.
 */
export class Playback {
  /**
   * Whether the user wants the video to play. Even if this is true, the video is paused while the app is
   * hidden or another page covers the video.
   */
  shouldPlay = true;
  isMuted = false;
  /** Plays at double speed. */
  isFastForward = false;
  /** How much of the video has been played, from 0 to 1. */
  progress = 0;
  hasFailed = false;
  /** Whether enough of the video is loaded to play it. */
  private isReady = false;
  private isCovered = false;
  private isAppHidden = false;
  private isSeeking = false;
  /** Where the player continues as soon as it has loaded the video, in seconds. 0 afterwards. */
  private resumeAt: number;
  private player?: Player;
  private stopWatchingConnection?: () => void;

  constructor({ start = 0 }: PlaybackOptions = {}) {
    this.resumeAt = start;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isPlaying(): boolean {
    return this.shouldPlay && !this.isCovered && !this.isAppHidden;
  }

  /** False for a paused video, because browsers may not load any data until the video plays. */
  get isLoading(): boolean {
    return this.shouldPlay && !this.isReady;
  }

  /** In seconds. Until the player has loaded the video, its own `currentTime` is 0. */
  get position(): number {
    return this.player?.currentTime || this.resumeAt;
  }

  toggle(): void {
    const { player } = this;
    // The phone itself can pause the video, for example because headphones were unplugged.
    const isPausedByPhone = this.isPlaying && player?.paused;
    if (this.hasFailed) {
      this.shouldPlay = true;
      this.reload();
    } else if (isPausedByPhone) this.play();
    else this.shouldPlay = !this.shouldPlay;
  }

  stop(): void {
    this.shouldPlay = false;
  }

  toggleMute(): void {
    this.isMuted = !this.isMuted;
  }

  setFastForward(isFastForward: boolean): void {
    this.isFastForward = isFastForward && this.isPlaying;
  }

  setCovered(isCovered: boolean): void {
    this.isCovered = isCovered;
  }

  setAppHidden(isAppHidden: boolean): void {
    this.isAppHidden = isAppHidden;
  }

  /** Moves the progress bar while the user drags it. The video jumps to the new position on `finishSeek`. */
  previewSeek(progress: number): void {
    this.isSeeking = true;
    this.progress = progress;
  }

  finishSeek(): void {
    this.isSeeking = false;
    if (this.player?.duration) this.player.currentTime = this.player.duration * this.progress;
  }

  /** Starts to control a player. Returns a disposer. */
  connect(player: Player): () => void {
    this.player = player;
    // The video may have failed before another page covered it. When the player is connected again, the
    // browser doesn't repeat the error event.
    this.hasFailed = Boolean(player.error);
    this.renewConnectionWatcher(player);
    const disposers = [this.listenTo(player), ...this.applyStateTo(player)];
    return () => {
      for (const dispose of disposers) dispose();
      this.stopWatchingConnection?.();
      this.resumeAt = this.position;
      player.pause();
      this.player = undefined;
    };
  }

  private listenTo(player: Player): () => void {
    const listeners = new AbortController();
    const { signal } = listeners;
    const onMetadata = () => {
      if (this.resumeAt > 0) player.currentTime = this.resumeAt;
      this.resumeAt = 0;
    };
    const onPlayable = () => this.setReady(true);
    const onWaiting = () => this.setReady(false);
    player.addEventListener('loadedmetadata', onMetadata, { signal });
    player.addEventListener('canplay', onPlayable, { signal });
    player.addEventListener('playing', onPlayable, { signal });
    player.addEventListener('waiting', onWaiting, { signal });
    player.addEventListener('timeupdate', this.updateProgress, { signal });
    player.addEventListener('ended', this.onEnded, { signal });
    player.addEventListener('error', this.onError, { signal });
    return () => listeners.abort();
  }

  private applyStateTo(player: Player): (() => void)[] {
    return [
      autorun(() => {
        player.muted = this.isMuted;
      }),
      autorun(() => {
        player.playbackRate = this.isFastForward ? 2 : 1;
      }),
      autorun(() => {
        if (this.isPlaying) this.play();
        else player.pause();
      }),
    ];
  }

  private play(): void {
    this.player?.play().catch(this.playMuted);
  }

  /**
   * Mutes the video and plays it again if the browser has refused to play it. Browsers refuse sound before
   * the user's first tap, and any video in power-saving mode.
   */
  private playMuted(error: unknown): void {
    if (!this.player || (error as DOMException).name !== 'NotAllowedError') return;
    const refusesAnyVideo = this.isMuted;
    if (refusesAnyVideo) {
      this.shouldPlay = false;
      return;
    }
    this.isMuted = true;
    this.player.muted = true;
    this.play();
  }

  private updateProgress(): void {
    const { player } = this;
    if (!this.isSeeking && player?.duration) this.progress = player.currentTime / player.duration;
  }

  private setReady(isReady: boolean): void {
    this.isReady = isReady;
  }

  private onError(): void {
    this.hasFailed = true;
  }

  private renewConnectionWatcher(player: Player): void {
    this.stopWatchingConnection?.();
    this.stopWatchingConnection = watchConnection(player, {
      isStalled: () => this.isPlaying && !this.isReady && !this.hasFailed,
      reload: this.reload,
    });
  }

  /** Loads the video again and continues at the same position. */
  private reload(): void {
    const { player } = this;
    if (!player) return;
    this.hasFailed = false;
    this.resumeAt = this.position;
    player.load();
    this.renewConnectionWatcher(player);
    if (this.isPlaying) this.play();
  }

  private onEnded(): void {
    this.shouldPlay = false;
    this.isFastForward = false;
  }
}
