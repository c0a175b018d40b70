import type { Services } from '@/app/services';
import { mediaAddress } from '@/device/mediaFile';
import { stampImage } from '@/device/pictures/pictures';
import { assetUrl, prefetchPictures } from '@/ui_kit/images/assets';
import { saveToAlbum } from './saveToAlbum';

const logoPicture = 'assets/source/watermark.svg';
prefetchPictures(logoPicture);

/** In design units: the picture counts as a screen of 375. */
const LOGO = { width: 31, height: 18 };
const GAP = 4;
const TEXT = 10;
const LINE = 13;
const RIGHT = 15;
const BOTTOM = 12;

/** In ms. */
const LONGEST_SILENCE = 15_000;

/**
 * Saves a picture with the app's mark and the name of whoever it shows, and says how that went. What has left the phone
 * comes from `origin`.
 */
export const watermarkImageAndSave = (
  services: Pick<Services, 'device' | 'openMedia' | 'reportError'>,
  picture: string,
  nickname: string,
  origin = picture,
): Promise<void> =>
  saveToAlbum(services, async () => {
    const file = await services.openMedia(picture).catch(() => services.openMedia(origin));
    const unit = (await widthOf(file)) / 375;
    const mark = await drawMark(`@${nickname}`, unit);
    const marked = await stampImage({ file, mark, right: RIGHT * unit, bottom: BOTTOM * unit });
    return new File([marked], `watermarked_image_${Date.now()}.png`, { type: marked.type });
  });

/** The logo, and the text below it, both at the right edge. */
async function drawMark(text: string, unit: number): Promise<ImageBitmap> {
  const font = `${TEXT * unit}px ${getComputedStyle(document.documentElement).getPropertyValue('--font')}`;
  const [logo] = await Promise.all([
    inTime(loadPicture(assetUrl(logoPicture))),
    // A part of the font that couldn't be had once never comes: then the name is written in the phone's own.
    inTime(document.fonts.load(font, text)).catch(() => {}),
  ]);
  const measure = new OffscreenCanvas(1, 1).getContext('2d')!;
  measure.font = font;
  const width = Math.max(LOGO.width * unit, measure.measureText(text).width);
  const height = (LOGO.height + GAP + LINE) * unit;
  const context = new OffscreenCanvas(Math.ceil(width), Math.ceil(height)).getContext('2d')!;
  const { canvas } = context;
  context.drawImage(logo, canvas.width - LOGO.width * unit, 0, LOGO.width * unit, LOGO.height * unit);
  Object.assign(context, { font, fillStyle: '#ffffff', textAlign: 'end', textBaseline: 'middle' });
  context.fillText(text, canvas.width, canvas.height - (LINE * unit) / 2);
  return canvas.transferToImageBitmap();
}

/** Neither tells when the line has died without a word, and the user waits. */
function inTime<Result>(loading: Promise<Result>): Promise<Result> {
  const late = new Promise<never>((_, reject) =>
    setTimeout(() => reject(new TypeError('No answer')), LONGEST_SILENCE),
  );
  return Promise.race([loading, late]);
}

async function widthOf(file: Blob): Promise<number> {
  const { address } = await mediaAddress(file);
  try {
    return (await loadPicture(address)).naturalWidth;
  } finally {
    URL.revokeObjectURL(address);
  }
}

function loadPicture(address: string): Promise<HTMLImageElement> {
  const picture = new Image();
  picture.src = address;
  return new Promise((resolve, reject) => {
    picture.onload = () => resolve(picture);
    picture.onerror = () => reject(new Error('Not a picture'));
  });
}
