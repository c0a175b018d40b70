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
import { CoverFrames } from './CoverFrames';

/** The number of frames in the trim bar. */
export const TRIM_FRAMES = 10;
const TRIM_FRAME_WIDTH_PX = 160;
/** Some phones never decode a frame of certain videos. After this time, a thumbnail becomes the cover. */
const COVER_TIMEOUT_MS = 5000;

/** Lets the user cut a clip out of a video that is too long for a post, and choose its cover. */
export class VideoEditController implements PageController {
  /** The selected part of a long video, or the whole of a short one. */
  readonly clip: Clip;
  readonly player: ClipPlayer;
  step: 'trim' | 'cover';
  isCutting = false;
  /** Frames of the whole video for the trim bar. */
  trimFrames: readonly Blob[] = [];
  readonly cover = new CoverFrames();
  /** The result of `cutClip`. Undefined for short videos, which don't need to be cut. */
  private clipFile?: Blob;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    private readonly signal: AbortSignal,
    readonly asset: GalleryAsset,
    private readonly onFinish: (result: { video: PostVideo; clip: VideoPart }) => void,
    previousClip?: VideoPart,
  ) {
    this.clip = new Clip(asset.duration, previousClip);
    this.player = new ClipPlayer(this.clip);
    this.step = asset.duration > MAX_CLIP_SECONDS ? 'trim' : 'cover';
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isLandscape(): boolean {
    return this.asset.width > this.asset.height;
  }

  ready(): void {
    if (this.step === 'cover') this.loadCoverFrames();
    else this.loadTrimFrames();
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
    this.isCutting = true;
    this.player.pause();
    try {
      const { start, end } = this.clip;
      const clipFile = await trimVideo(this.asset.file, start, end, this.signal);
      runInAction(() => {
        this.clipFile = clipFile;
        this.step = 'cover';
      });
      this.loadCoverFrames();
    } catch (error) {
      if (!this.signal.aborted) showAndReportError(error, this.services.reportError);
    } finally {
      runInAction(() => {
        this.isCutting = false;
      });
    }
  }

  finish(): Promise<void> {
    return this.action.run(async () => {
      const video = create(PostVideoSchema, {
        coverUrl: await this.storeCover(),
        // The cover has the proportions of the video, but it can be smaller.
        coverWidth: this.asset.width,
        coverHeight: this.asset.height,
        videoUrl: this.clipFile ? await this.store(this.clipFile) : this.asset.path,
        videoDuration: Math.max(1, Math.floor(this.clip.duration)),
      });
      const { start, end } = this.clip;
      this.onFinish({ video, clip: { start, end } });
    });
  }

  /**
   * Stores the selected frame and returns its path. If the phone hasn't decoded a frame in time, the cover is
   * a thumbnail.
   */
  private async storeCover(): Promise<LocalPath> {
    await when(() => !this.cover.isLoading, { timeout: COVER_TIMEOUT_MS }).catch(() => {});
    const cover = this.cover.selected ?? (await this.clipThumbnail());
    return cover ? this.store(cover) : this.asset.thumbnail;
  }

  /** A clip needs its own thumbnail, because that of the whole video may show a part that was cut off. */
  private async clipThumbnail(): Promise<Blob | undefined> {
    return this.clipFile && (await inspectVideo(this.clipFile)).thumbnail;
  }

  private async store(file: Blob): Promise<LocalPath> {
    return (await this.services.device.files.add(file)).path;
  }

  private loadTrimFrames(): void {
    const { file, duration } = this.asset;
    const times = Array.from({ length: TRIM_FRAMES }, (_, index) => (index * duration) / TRIM_FRAMES);
    const input = { file, times, width: TRIM_FRAME_WIDTH_PX };
    readVideoFrames(input, this.addTrimFrame, this.signal).catch(this.reportDecodingError);
  }

  private addTrimFrame(frame: Blob): void {
    this.trimFrames = [...this.trimFrames, frame];
  }

  private loadCoverFrames(): void {
    const file = this.clipFile ?? this.asset.file;
    this.cover.load(file, this.clip.duration, this.signal).catch(this.reportDecodingError);
  }

  private reportDecodingError(error: unknown): void {
    if (!this.signal.aborted) this.services.reportError(error);
  }
}
