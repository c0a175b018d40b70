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

const TRIM_FRAMES = 10;
const TRIM_FRAME_WIDTH = 160;
const COVER_WIDTH = 750;
/** Some phones never decode a frame of certain videos. After this time, the thumbnail becomes the cover. */
const COVER_TIMEOUT_MS = 5000;

/** Lets the user cut a video to the maximum length of posts, and choose its cover. */
export class VideoEditController implements PageController {
  readonly clip: Clip;
  step: 'trim' | 'cover';
  isPlaying = false;
  isCutting = false;
  /** Frames of the whole video for the trim bar. */
  trimFrames: readonly Blob[] = [];
  /** The frames from which the user chooses the cover. They are decoded one after the other. */
  coverFrames: readonly Blob[] = [];
  /** The expected length of `coverFrames`. */
  coverFrameCount = 0;
  selectedFrame = 0;
  private clipFile?: Blob;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly signal: AbortSignal,
    readonly asset: GalleryAsset,
    private readonly onFinish: (result: { video: PostVideo; part: VideoPart }) => void,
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
    if (this.step === 'cover') void this.readCoverFrames();
    else void this.readTrimFrames();
  }

  setPlaying(isPlaying: boolean): void {
    this.isPlaying = isPlaying;
  }

  async cutClip(): Promise<void> {
    if (this.isCutting) return;
    const { start, end } = this.clip;
    this.isPlaying = false;
    this.isCutting = true;
    try {
      this.clipFile = await trimVideo(this.asset.file, start, end);
      runInAction(() => {
        this.step = 'cover';
      });
      void this.readCoverFrames();
    } catch (error) {
      showAndReportError(error, this.services.reportError);
    } finally {
      runInAction(() => {
        this.isCutting = false;
      });
    }
  }

  /** Selects the frame at this position on the strip, in design units. */
  selectFrameAt(x: number): void {
    const frame = frameAt(x, this.coverFrameCount, this.selectedFrame);
    if (frame !== undefined && frame < this.coverFrames.length) this.selectedFrame = frame;
  }

  finish(): Promise<void> {
    return this.action.run(async () => {
      const { files } = this.services.device;
      const { width, height, path, thumbnail } = this.asset;
      // If no frame was decoded in time, use the video's thumbnail. A clip has to wait, because its part of
      // the video may not contain the thumbnail's frame.
      const timeout = this.clipFile ? undefined : COVER_TIMEOUT_MS;
      await when(() => this.coverFrames.length > 0 || this.coverFrameCount === 0, { timeout }).catch(
        () => {},
      );
      const cover = this.coverFrames[this.selectedFrame];
      const coverUrl = cover ? (await files.add(cover)).path : thumbnail;
      const videoUrl = this.clipFile ? (await files.add(this.clipFile)).path : path;
      const videoDuration = Math.max(1, Math.floor(this.duration));
      const about = { coverUrl, coverWidth: width, coverHeight: height, videoUrl, videoDuration };
      const { start, end } = this.clip;
      this.onFinish({ video: create(PostVideoSchema, about), part: { start, end } });
    });
  }

  /** The duration of the resulting video in seconds. */
  private get duration(): number {
    const { start, end } = this.clip;
    return this.clipFile ? end - start : this.asset.duration;
  }

  private async readTrimFrames(): Promise<void> {
    const { file, duration } = this.asset;
    const times = Array.from({ length: TRIM_FRAMES }, (_, index) => (index * duration) / TRIM_FRAMES);
    await this.read({ file, times, width: TRIM_FRAME_WIDTH }, (frame) => {
      this.trimFrames = [...this.trimFrames, frame];
    });
  }

  private async readCoverFrames(): Promise<void> {
    const times = frameTimes(this.duration);
    this.coverFrameCount = times.length;
    await this.read({ file: this.clipFile ?? this.asset.file, times, width: COVER_WIDTH }, (frame) => {
      this.coverFrames = [...this.coverFrames, frame];
    });
    // Some frames can't be decoded. If there are none at all, `finish` uses the video's thumbnail.
    runInAction(() => {
      this.coverFrameCount = this.coverFrames.length;
    });
  }

  private async read(
    order: Parameters<typeof readVideoFrames>[0],
    addFrame: (frame: Blob) => void,
  ): Promise<void> {
    try {
      await readVideoFrames(order, (frame) => runInAction(() => addFrame(frame)), this.signal);
    } catch (error) {
      if (!this.signal.aborted) this.services.reportError(error);
    }
  }
}
