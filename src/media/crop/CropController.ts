import type { Services } from '@/app/services';
import type { LocalFile } from '@/device/files';
import type { GalleryAsset } from '@/device/gallery';
import type { Bounds } from '@/device/pictures/compressToSize';
import { cropImage } from '@/device/pictures/pictures';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';
import { CropFrame } from './CropFrame';

export interface CropOptions {
  picture: GalleryAsset;
  /** The result has this shape and is no larger. */
  most: Bounds;
  /** It will be shown in a circle. */
  round?: boolean;
}

export class CropController {
  readonly frame: CropFrame;
  private readonly work: ButtonWork;

  constructor(
    private readonly services: Pick<Services, 'device' | 'reportError'>,
    readonly options: CropOptions,
    private readonly finish: (cropped: LocalFile) => void,
  ) {
    const { picture, most } = options;
    this.frame = new CropFrame(picture, most.height / most.width);
    this.work = new ButtonWork(services.reportError);
  }

  confirm(): Promise<void> {
    const { picture, most } = this.options;
    return this.work.run(async () => {
      const cropped = await cropImage({ file: picture.file, area: this.frame.area, most });
      this.finish(await this.services.device.files.add(cropped));
    });
  }
}
