import type { Services } from '@/app/services';
import { createMediaUrl } from '@/device/mediaFile';
import { watermarkImage } from '@/device/pictures/pictures';
import { assetUrl, preloadPictures } from '@/ui_kit/images/assets';
import { saveToAlbum } from './saveToAlbum';

const logoPicture = 'assets/source/watermark.svg';
preloadPictures(logoPicture);

/** The watermark is designed for a picture of this width. All lengths below are in the same units. */
const PICTURE_WIDTH = 375;
const LOGO_SIZE = { width: 31, height: 18 };
const LOGO_GAP = 4;
const FONT_SIZE = 10;
const LINE_HEIGHT = 13;
const MARGIN_RIGHT = 15;
const MARGIN_BOTTOM = 12;

const TIMEOUT_MS = 15_000;

/**
 * Saves a picture with a watermark, which consists of the app's logo and a user's nickname. If the picture is
 * no longer on the phone, it is downloaded from `webReference`.
 */
export const watermarkImageAndSave = (
  services: Pick<Services, 'device' | 'openMedia' | 'reportError'>,
  picture: string,
  nickname: string,
  webReference = picture,
): Promise<void> =>
  saveToAlbum(services, async () => {
    const file = await services.openMedia(picture).catch(() => services.openMedia(webReference));
    const pixelsPerUnit = (await widthOf(file)) / PICTURE_WIDTH;
    const mark = await drawWatermark(`@${nickname}`, pixelsPerUnit);
    const watermarked = await watermarkImage({
      file,
      mark,
      right: MARGIN_RIGHT * pixelsPerUnit,
      bottom: MARGIN_BOTTOM * pixelsPerUnit,
    });
    mark.close();
    return new File([watermarked], `watermarked_image_${Date.now()}.png`, { type: watermarked.type });
  });

/** Draws the logo with the text below it, aligned to the right. */
async function drawWatermark(text: string, pixelsPerUnit: number): Promise<ImageBitmap> {
  const fontFamily = getComputedStyle(document.documentElement).getPropertyValue('--font');
  const font = `${FONT_SIZE * pixelsPerUnit}px ${fontFamily}`;
  const [logo] = await Promise.all([
    withTimeout(loadPicture(assetUrl(logoPicture))),
    // If the font can't be loaded, the canvas uses one of the phone's fonts.
    withTimeout(document.fonts.load(font, text)).catch(() => {}),
  ]);
  // The text's width determines the canvas's width, so measure it on another canvas first.
  const measure = new OffscreenCanvas(1, 1).getContext('2d')!;
  measure.font = font;
  const logoWidth = LOGO_SIZE.width * pixelsPerUnit;
  const logoHeight = LOGO_SIZE.height * pixelsPerUnit;
  const width = Math.max(logoWidth, measure.measureText(text).width);
  const height = (LOGO_SIZE.height + LOGO_GAP + LINE_HEIGHT) * pixelsPerUnit;
  const context = new OffscreenCanvas(Math.ceil(width), Math.ceil(height)).getContext('2d')!;
  const { canvas } = context;
  context.drawImage(logo, canvas.width - logoWidth, 0, logoWidth, logoHeight);
  context.font = font;
  context.fillStyle = '#ffffff';
  context.textAlign = 'end';
  context.textBaseline = 'middle';
  context.fillText(text, canvas.width, canvas.height - (LINE_HEIGHT * pixelsPerUnit) / 2);
  return canvas.transferToImageBitmap();
}

/** Browsers report no error if the download of an image or font stalls. */
function withTimeout<Result>(loading: Promise<Result>): Promise<Result> {
  const timeout = new Promise<never>((_, reject) =>
    setTimeout(() => reject(new TypeError('The download timed out')), TIMEOUT_MS),
  );
  return Promise.race([loading, timeout]);
}

async function widthOf(file: Blob): Promise<number> {
  const { url } = await createMediaUrl(file);
  try {
    return (await loadPicture(url)).naturalWidth;
  } finally {
    URL.revokeObjectURL(url);
  }
}

function loadPicture(url: string): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = url;
  return new Promise((resolve, reject) => {
    picture.onload = () => resolve(picture);
    picture.onerror = () => reject(new Error('Not a picture'));
  });
}
