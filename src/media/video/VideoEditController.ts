import { create } from '@bufbuild/protobuf';
import { makeAutoObservable, runInAction, when } from 'mobx';
import { type PostVideo, PostVideoSchema } from '@/api/schema/gen/feed/v1/feed_pb';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { GalleryAsset } from '@/device/gallery';
import { readVideoFrames, trimVideo } from '@/device/videos/videos';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { Clip, MAX_CLIP_SECONDS, type VideoPart } from './Clip';
import { frameAt, frameTimes } from './frameStrip';

/** How many pictures of the whole video lie under the handles, and how wide they are. */
const BACKDROP = 10;
const SMALL = 160;
const COVER = 750;
/** In ms: a phone that has shown no picture of a video by then may never do so. */
const PATIENCE = 5000;

/** Cuts a video to what a post takes, and lets its cover be chosen. The files are as ready as ever for sending. */
export class VideoEditController implements PageController {
  readonly clip: Clip;
  step: 'trim' | 'cover';
  playing = false;
  /** The clip is being cut out. */
  processing = false;
  /** What lies under the handles. */
  backdrop: readonly Blob[] = [];
  /** Those of which one becomes the cover; they come one after the other. */
  frames: readonly Blob[] = [];
  /** How many there will be. */
  frameCount = 0;
  selectedFrame = 0;
  private clipFile?: Blob;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly signal: AbortSignal,
    readonly asset: GalleryAsset,
    private readonly finishWith: (result: { video: PostVideo; part: VideoPart }) => void,
    part?: VideoPart,
  ) {
    this.clip = new Clip(asset.duration, part);
    this.step = asset.duration > MAX_CLIP_SECONDS ? 'trim' : 'cover';
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isLandscape(): boolean {
    return this.asset.width > this.asset.height;
  }

  ready(): void {
    if (this.step === 'cover') void this.readFrames();
    else void this.readBackdrop();
  }

  setPlaying(playing: boolean): void {
    this.playing = playing;
  }

  async cutClip(): Promise<void> {
    if (this.processing) return;
    const { start, end } = this.clip;
    this.playing = false;
    this.processing = true;
    try {
      this.clipFile = await trimVideo(this.asset.file, start, end);
      runInAction(() => {
        this.step = 'cover';
      });
      void this.readFrames();
    } catch (error) {
      showAndReportError(error, this.services.reportError);
    } finally {
      runInAction(() => {
        this.processing = false;
      });
    }
  }

  /** The finger is on the strip, so many design units from its start. */
  selectFrameAt(x: number): void {
    const frame = frameAt(x, this.frameCount, this.selectedFrame);
    if (frame !== undefined && frame < this.frames.length) this.selectedFrame = frame;
  }

  finish(): Promise<void> {
    return this.action.run(async () => {
      const { files } = this.services.device;
      const { width, height, path, thumbnail } = this.asset;
      // The album's picture is small. Of the whole video it may do, but not where some of that was cut away.
      const timeout = this.clipFile ? undefined : PATIENCE;
      await when(() => this.frames.length > 0 || this.frameCount === 0, { timeout }).catch(() => {});
      const cover = this.frames[this.selectedFrame];
      const coverUrl = cover ? (await files.add(cover)).path : thumbnail;
      const videoUrl = this.clipFile ? (await files.add(this.clipFile)).path : path;
      const videoDuration = Math.max(1, Math.floor(this.duration));
      const about = { coverUrl, coverWidth: width, coverHeight: height, videoUrl, videoDuration };
      const { start, end } = this.clip;
      this.finishWith({ video: create(PostVideoSchema, about), part: { start, end } });
    });
  }

  /** Of what is sent. */
  private get duration(): number {
    const { start, end } = this.clip;
    return this.clipFile ? end - start : this.asset.duration;
  }

  private async readBackdrop(): Promise<void> {
    const { file, duration } = this.asset;
    const times = Array.from({ length: BACKDROP }, (_, index) => (index * duration) / BACKDROP);
    await this.read({ file, times, width: SMALL }, (frame) => {
      this.backdrop = [...this.backdrop, frame];
    });
  }

  private async readFrames(): Promise<void> {
    const times = frameTimes(this.duration);
    this.frameCount = times.length;
    await this.read({ file: this.clipFile ?? this.asset.file, times, width: COVER }, (frame) => {
      this.frames = [...this.frames, frame];
    });
    // Of a video without pictures that the app can take, the album has one.
    runInAction(() => {
      this.frameCount = this.frames.length;
    });
  }

  private async read(
    order: Parameters<typeof readVideoFrames>[0],
    take: (frame: Blob) => void,
  ): Promise<void> {
    try {
      await readVideoFrames(order, (frame) => runInAction(() => take(frame)), this.signal);
    } catch (error) {
      if (!this.signal.aborted) this.services.reportError(error);
    }
  }
}
