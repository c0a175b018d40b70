import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import type { LocalFile } from '@/device/files';
import type { GalleryAsset } from '@/device/gallery';
import type { Bounds } from '@/device/pictures/compressToSize';
import { cropImage } from '@/device/pictures/pictures';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { CropFrame } from './CropFrame';

export interface CropOptions {
  picture: GalleryAsset;
  /**
   * Larger pictures are scaled down to this size. The size also determines the aspect ratio, unless the user
   * may choose one.
   */
  maxSize?: Bounds;
  /** Whether the user can choose the aspect ratio. Defaults to true if there is no `maxSize`. */
  isAspectRatioFree?: boolean;
  /** Shows a round frame, for pictures that will be shown in a circle. */
  isRound?: boolean;
}

export interface CroppedImage extends LocalFile, Bounds {}

interface AspectRatioOption {
  name?: string;
  value: number;
}

/** Lets the user choose a part of a picture, and stores this part as a new file. */
export class CropController {
  /** Width divided by height. */
  aspectRatio: number;
  /** The name of the option that the user has chosen. Undefined for the picture's own aspect ratio. */
  aspectRatioName?: string = undefined;
  frame: CropFrame;
  private readonly maxSize: Bounds;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    readonly options: CropOptions,
    private readonly finish: (cropped: CroppedImage) => void,
  ) {
    this.maxSize = options.maxSize ?? options.picture;
    const { width, height } = this.isAspectRatioFree ? options.picture : this.maxSize;
    this.aspectRatio = width / height;
    this.frame = new CropFrame(options.picture, 1 / this.aspectRatio);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** The aspect ratios that the user may choose. The first one is the picture's own, which has no name. */
  get aspectRatioOptions(): readonly AspectRatioOption[] {
    const { picture } = this.options;
    if (!this.isAspectRatioFree) return [];
    return [
      { value: picture.width / picture.height },
      { name: '1:1', value: 1 },
      { name: '3:2', value: 3 / 2 },
      { name: '4:3', value: 4 / 3 },
      { name: '16:9', value: 16 / 9 },
    ];
  }

  private get isAspectRatioFree(): boolean {
    return this.options.isAspectRatioFree ?? !this.options.maxSize;
  }

  chooseAspectRatio({ name, value }: AspectRatioOption): void {
    this.aspectRatioName = name;
    this.aspectRatio = value;
    this.frame = new CropFrame(this.options.picture, 1 / value);
  }

  confirm(): Promise<void> {
    const { file } = this.options.picture;
    return this.action.run(async () => {
      const cropped = await cropImage({ file, area: this.frame.area, maxSize: this.maxSize });
      const { path } = await this.services.device.files.add(cropped.file);
      this.finish({ ...cropped, path });
    });
  }
}
