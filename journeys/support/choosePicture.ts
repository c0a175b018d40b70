import type { Page } from 'playwright-core';
import sharp from 'sharp';

/**
 * Allows the app to read photos, and chooses a blue picture in the phone's file dialog. Call this after tapping
 * the button that opens the dialog.
 */
export async function choosePicture(page: Page, size: { width: number; height: number }): Promise<void> {
  const fileDialog = page.waitForEvent('filechooser');
  await page.getByTestId('permission_notice').getByRole('button').first().tap();
  const picture = sharp({ create: { ...size, channels: 3, background: '#2681ff' } });
  const buffer = await picture.png().toBuffer();
  await (await fileDialog).setFiles({ name: 'blue.png', mimeType: 'image/png', buffer });
}
