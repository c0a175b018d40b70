import { mediaAddress } from '../mediaFile';

/** More than in any picture that the app asks for: it always names a width. */
const MOST_PIXELS = 50_000_000;

/**
 * Fails for a picture that would hold up the phone: a few kilobytes can unfold to a gigabyte. A browser knows a
 * picture's size before it decodes it.
 */
export async function checkPixels(file: Blob): Promise<void> {
  const { address, type } = await mediaAddress(file);
  try {
    if (!type.startsWith('image/')) return;
    const picture = new Image();
    picture.src = address;
    await new Promise((resolve) => {
      picture.onload = resolve;
      picture.onerror = resolve;
    });
    const { naturalWidth: width, naturalHeight: height } = picture;
    if (width * height > MOST_PIXELS) throw new Error(`A picture of ${width} x ${height} pixels`);
  } finally {
    URL.revokeObjectURL(address);
  }
}
