import { createMediaUrl } from '../mediaFile';

/**
 * Pictures that the app requests from the server have fewer pixels, because each request specifies a width.
 */
const MAX_PIXELS = 50_000_000;

/**
 * Rejects a picture that would freeze the phone: a file of a few kilobytes can decode to a gigabyte. Browsers
 * know the size of a picture before they decode it.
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
