import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import zh from '@/app/texts/zh.json';
import { loadedImage } from './expectVisible';

export const GREEN = '#18b590';
export const RED = '#b51890';

export const solidImage = (background: string, size = { width: 600, height: 400 }) =>
  sharp({ create: { ...size, channels: 3, background } });

const tapAlbumButton = (page: Page) => page.getByRole('button', { name: zh.album }).tap();

/** Opens the photo album from a chat, and chooses a photo of each color. */
export async function choosePhotos(page: Page, colors: string[], openAlbum = tapAlbumButton): Promise<void> {
  const files = colors.map(async (color, index) => ({
    name: `${index}.jpg`,
    mimeType: 'image/jpeg',
    buffer: await solidImage(color).jpeg().toBuffer(),
  }));
  const fileDialog = page.waitForEvent('filechooser');
  await openAlbum(page);
  // Confirm the notice about the permission, which appears only the first time.
  const notice = page.getByTestId('permission_notice').getByRole('button').first();
  await Promise.race([fileDialog, notice.tap().catch(() => {})]);
  await (await fileDialog).setFiles(await Promise.all(files));
}

export const waitForImage = (photo: Locator) => photo.locator(loadedImage).first().waitFor();
