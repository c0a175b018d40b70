import { autorun, makeAutoObservable } from 'mobx';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { isInReach } from '@/device/http';

/** What a video element offers of what is used here. */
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

/** In ms. Nothing more comes over a line that has died without a word, and a player would wait for ever. */
const LONGEST_SILENCE = 15_000;

interface PlaybackOptions {
  /** In seconds. */
  start?: number;
}

/** How a video plays: what the user wants of it, and what lets it. The player follows. */
export class Playback {
  /** The user lets it run, though another page may hold it up. */
  shouldPlay = true;
  isMuted = false;
  /** Twice as fast, for as long as a finger holds it. */
  isFast = false;
  /** From 0 to 1. */
  progress = 0;
  /** There is something to show: at first, and again whenever the network falls behind. */
  private isReady = false;
  /** Nothing more comes, or nothing that can be played. It is tried again once the line is back, or with a tap. */
  hasFailed = false;
  private isCovered = false;
  private isAway = false;
  private isDragging = false;
  private start: number;
  private player?: Player;
  private stopWaiting?: () => void;
  private silence?: ReturnType<typeof setTimeout>;

  constructor({ start = 0 }: PlaybackOptions = {}) {
    this.start = start;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isPlaying(): boolean {
    return this.shouldPlay && !this.isCovered && !this.isAway;
  }

  /** It goes on by itself. One that doesn't run may load nothing more before it does. */
  get isLoading(): boolean {
    return this.shouldPlay && !this.isReady;
  }

  /** In seconds. */
  get position(): number {
    return this.player?.currentTime ?? this.start;
  }

  toggle(): void {
    const { player } = this;
    if (this.hasFailed) this.tryAgain();
    // The phone has stopped it, as when a headset is pulled out: nothing else tells of that.
    else if (this.isPlaying && player?.paused) player.play().catch(this.playSilently);
    else this.shouldPlay = !this.shouldPlay;
  }

  stop(): void {
    this.shouldPlay = false;
  }

  toggleMute(): void {
    this.isMuted = !this.isMuted;
  }

  /** Only what plays can play faster. */
  setFast(isFast: boolean): void {
    this.isFast = isFast && this.isPlaying;
  }

  /** Another page lies over it. */
  setCovered(isCovered: boolean): void {
    this.isCovered = isCovered;
  }

  /** The app isn't seen. */
  setAway(isAway: boolean): void {
    this.isAway = isAway;
  }

  /** A finger moves along the line: the picture follows once it lets go. */
  drag(progress: number): void {
    this.isDragging = true;
    this.progress = progress;
  }

  drop(): void {
    this.isDragging = false;
    if (this.player?.duration) this.player.currentTime = this.player.duration * this.progress;
  }

  /** Answers with the way to let go of the player. */
  connect(player: Player): () => void {
    const listening = new AbortController();
    const { signal } = listening;
    this.player = player;
    // A page that shows again brings the same player, another address a new one.
    if (player.error) void this.fail();
    else this.hasFailed = false;
    const show = () => this.showProgress();
    player.addEventListener(
      'loadedmetadata',
      () => {
        if (this.start > 0) player.currentTime = this.start;
        this.start = 0;
      },
      { signal },
    );
    player.addEventListener('timeupdate', show, { signal });
    for (const event of ['canplay', 'playing'])
      player.addEventListener(event, () => this.setReady(true), { signal });
    player.addEventListener('waiting', () => this.setReady(false), { signal });
    for (const event of ['waiting', 'progress']) player.addEventListener(event, this.expectMore, { signal });
    this.expectMore();
    player.addEventListener('ended', this.end, { signal });
    player.addEventListener('error', this.fail, { signal });
    const endings = [
      autorun(() => {
        player.muted = this.isMuted;
      }),
      autorun(() => {
        player.playbackRate = this.isFast ? 2 : 1;
      }),
      autorun(() => {
        if (this.isPlaying) player.play().catch(this.playSilently);
        else player.pause();
      }),
    ];
    return () => {
      for (const end of endings) end();
      listening.abort();
      this.stopWaiting?.();
      clearTimeout(this.silence);
      // A page that shows again goes on where it was.
      this.start = player.currentTime;
      player.pause();
      this.player = undefined;
    };
  }

  /** Before somebody has touched the app a browser lets nothing sound. */
  private playSilently(error: unknown): void {
    if (!this.player || (error as DOMException).name !== 'NotAllowedError') return;
    if (this.isMuted) {
      this.shouldPlay = false;
      return;
    }
    this.isMuted = true;
    this.player.muted = true;
    void this.player.play().catch(this.playSilently);
  }

  private showProgress(): void {
    const { player } = this;
    if (!this.isDragging && player?.duration) this.progress = player.currentTime / player.duration;
  }

  private setReady(isReady: boolean): void {
    this.isReady = isReady;
  }

  /** Each piece that arrives puts off the time when the player asks anew. */
  private expectMore(): void {
    clearTimeout(this.silence);
    this.silence = setTimeout(this.askAnew, LONGEST_SILENCE);
  }

  /** Not before somebody answers: until then browsers try by themselves, and keep what has come. */
  private async askAnew(): Promise<void> {
    const { player } = this;
    const isAwaited = () => player === this.player && this.isPlaying && !this.isReady && !this.hasFailed;
    if (!player || !isAwaited()) return;
    const isThere = await isInReach(player.src);
    if (!isAwaited()) return;
    if (isThere) this.tryAgain();
    else this.expectMore();
  }

  private async fail(): Promise<void> {
    const { player } = this;
    this.hasFailed = true;
    // What can't be played doesn't come with the line.
    if (!player || (await isInReach(player.src))) return;
    if (this.player === player && this.hasFailed) this.stopWaiting = retryOnReconnect(this.tryAgain);
  }

  /** From where it broke off. */
  private tryAgain(): void {
    const { player } = this;
    if (!player) return;
    this.stopWaiting?.();
    this.hasFailed = false;
    this.start = player.currentTime || this.start;
    player.load();
    this.expectMore();
    if (this.isPlaying) player.play().catch(this.playSilently);
  }

  private end(): void {
    this.shouldPlay = false;
    this.isFast = false;
  }
}
