import { createMediaUrl } from '../mediaFile';

/**
 * Pictures from the app's own server are smaller than this, because the app requests them in a limited width.
 */
const MAX_PIXELS = 50_000_000;

/**
 * Rejects pictures that are large enough to freeze the phone. Even a small file can contain a gigabyte of
 * pixels. The check itself doesn't decode the picture.
 */
export async function checkPixels(file: Blob): Promise<void> {
  const { url, type } = await createMediaUrl(file);
  try {
    if (!type.startsWith('image/')) return;
    const picture = new Image();
    picture.src = url;
    await new Promise((resolve) => {
      picture.onload = resolve;
      picture.onerror = resolve;
    });
    const { naturalWidth: width, naturalHeight: height } = picture;
    if (width * height > MAX_PIXELS) throw new Error(`The picture is too large: ${width} x ${height} pixels`);
  } finally {
    URL.revokeObjectURL(url);
  }
}
