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
  /** The result is no larger, and has this shape unless it is free. Without it no pixel is lost. */
  most?: Bounds;
  /** The user chooses the shape; at first it is the picture's own. */
  free?: boolean;
  /** It will be shown in a circle. */
  round?: boolean;
}

export interface CroppedImage extends LocalFile, Bounds {}

export class CropController {
  /** Width by height. */
  shape: number;
  frame: CropFrame;
  private readonly most: Bounds;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    readonly options: CropOptions,
    private readonly finish: (cropped: CroppedImage) => void,
  ) {
    this.most = options.most ?? options.picture;
    const { width, height } = this.isFree ? options.picture : this.most;
    this.shape = width / height;
    this.frame = new CropFrame(options.picture, 1 / this.shape);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** The shapes that the user may choose, by what they are called; the picture's own has no name. */
  get shapes(): [name: string | undefined, shape: number][] {
    const { picture } = this.options;
    if (!this.isFree) return [];
    const named = ['1:1', '3:2', '4:3', '16:9'].map((name): [string, number] => {
      const [width = 1, height = 1] = name.split(':').map(Number);
      return [name, width / height];
    });
    return [[undefined, picture.width / picture.height], ...named];
  }

  private get isFree(): boolean {
    return this.options.free ?? !this.options.most;
  }

  reshape(shape: number): void {
    this.shape = shape;
    this.frame = new CropFrame(this.options.picture, 1 / shape);
  }

  confirm(): Promise<void> {
    const { file } = this.options.picture;
    return this.action.run(async () => {
      const cropped = await cropImage({ file, area: this.frame.area, most: this.most });
      this.finish({ ...cropped, ...(await this.services.device.files.add(cropped.file)) });
    });
  }
}
