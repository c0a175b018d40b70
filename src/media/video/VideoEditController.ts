import { create } from '@bufbuild/protobuf';
import { makeAutoObservable, runInAction, when } from 'mobx';
import { type PostVideo, PostVideoSchema } from '@/api/schema/gen/feed/v1/feed_pb';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import type { LocalPath } from '@/device/files';
import type { GalleryAsset } from '@/device/gallery';
import { inspectVideo } from '@/device/pictures/inspectVideo';
import { readVideoFrames, trimVideo, type VideoPart } from '@/device/videos/videos';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { Clip, MAX_CLIP_SECONDS } from './Clip';
import { ClipPlayer } from './ClipPlayer';
import { frameAt, frameTimes } from './frameStrip';

/** The number of frames in the trim bar. */
export const TRIM_FRAMES = 10;
const TRIM_FRAME_WIDTH = 160;
const COVER_WIDTH = 750;
/** Some phones never decode a frame of certain videos. After this time, a thumbnail becomes the cover. */
const COVER_TIMEOUT_MS = 5000;

/** Lets the user shorten a video that is too long for a post, and choose its cover. */
export class VideoEditController implements PageController {
  readonly clip: Clip;
  readonly player: ClipPlayer;
  step: 'trim' | 'cover';
  isCutting = false;
  /** Frames of the whole video for the trim bar. */
  trimFrames: readonly Blob[] = [];
  /** The frames from which the user chooses the cover. They are decoded one after the other. */
  coverFrames: readonly Blob[] = [];
  /** The number of frames in the cover strip, including those that aren't decoded yet. */
  coverFrameCount = 0;
  selectedFrame = 0;
  /**
   * The part that the user has selected from a long video. Undefined for short videos, which are used as a
   * whole.
   */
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
    this.player = new ClipPlayer(this.clip);
    this.step = asset.duration > MAX_CLIP_SECONDS ? 'trim' : 'cover';
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isLandscape(): boolean {
    return this.asset.width > this.asset.height;
  }

  /** True until the first cover frame is decoded, or until decoding has failed. */
  get isCoverLoading(): boolean {
    return this.coverFrames.length === 0 && this.coverFrameCount > 0;
  }

  ready(): void {
    if (this.step === 'cover') void this.readCoverFrames();
    else void this.readTrimFrames();
  }

  /** Moves the clip's start or end, and shows the frame there. */
  moveHandle(handle: 'start' | 'end', time: number): void {
    if (this.isCutting) return;
    if (handle === 'start') this.clip.setStart(time);
    else this.clip.setEnd(time);
    this.player.pauseAt(this.clip[handle]);
  }

  movePlayhead(time: number): void {
    if (!this.isCutting) this.player.pauseAt(time);
  }

  async cutClip(): Promise<void> {
    if (this.isCutting) return;
    const { start, end } = this.clip;
    this.player.pause();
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

  /** Selects the frame at a position on the cover strip. `x` is in units of 1/375 of the screen width. */
  selectFrameAt(x: number): void {
    const frame = frameAt(x, this.coverFrameCount, this.selectedFrame);
    if (frame !== undefined && frame < this.coverFrames.length) this.selectedFrame = frame;
  }

  finish(): Promise<void> {
    return this.action.run(async () => {
      const video = create(PostVideoSchema, {
        coverUrl: await this.storeCover(),
        coverWidth: this.asset.width,
        coverHeight: this.asset.height,
        videoUrl: await this.storeVideo(),
        videoDuration: Math.max(1, Math.floor(this.duration)),
      });
      const { start, end } = this.clip;
      this.onFinish({ video, part: { start, end } });
    });
  }

  /**
   * Stores the selected frame and returns its path. If the phone hasn't decoded a frame in time, the cover is
   * a thumbnail.
   */
  private async storeCover(): Promise<LocalPath> {
    await when(() => !this.isCoverLoading, { timeout: COVER_TIMEOUT_MS }).catch(() => {});
    const cover = this.coverFrames[this.selectedFrame] ?? (await this.clipThumbnail());
    return cover ? (await this.services.device.files.add(cover)).path : this.asset.thumbnail;
  }

  /** A shortened video needs a new thumbnail, because the old one may show a part that was cut off. */
  private async clipThumbnail(): Promise<Blob | undefined> {
    return this.clipFile && (await inspectVideo(this.clipFile)).thumbnail;
  }

  private async storeVideo(): Promise<LocalPath> {
    return this.clipFile ? (await this.services.device.files.add(this.clipFile)).path : this.asset.path;
  }

  /** The duration of the resulting video in seconds. */
  private get duration(): number {
    const { start, end } = this.clip;
    return this.clipFile ? end - start : this.asset.duration;
  }

  private async readTrimFrames(): Promise<void> {
    const { file, duration } = this.asset;
    const times = Array.from({ length: TRIM_FRAMES }, (_, index) => (index * duration) / TRIM_FRAMES);
    await this.readFrames({ file, times, width: TRIM_FRAME_WIDTH }, (frame) => {
      this.trimFrames = [...this.trimFrames, frame];
    });
  }

  private async readCoverFrames(): Promise<void> {
    const times = frameTimes(this.duration);
    this.coverFrameCount = times.length;
    const file = this.clipFile ?? this.asset.file;
    await this.readFrames({ file, times, width: COVER_WIDTH }, (frame) => {
      this.coverFrames = [...this.coverFrames, frame];
    });
    // Count only the decoded frames, because some can't be decoded. If all are missing, the video's thumbnail
    // becomes the cover.
    runInAction(() => {
      this.coverFrameCount = this.coverFrames.length;
    });
  }

  private async readFrames(
    request: Parameters<typeof readVideoFrames>[0],
    addFrame: (frame: Blob) => void,
  ): Promise<void> {
    try {
      await readVideoFrames(request, (frame) => runInAction(() => addFrame(frame)), this.signal);
    } catch (error) {
      if (!this.signal.aborted) this.services.reportError(error);
    }
  }
}
