import { mediaAddress } from './mediaFile';

/** Hands a picture or video to the user: browsers put it among the downloads, phones into their own gallery from there. */
export async function saveFile(file: File): Promise<void> {
  const link = document.createElement('a');
  link.href = (await mediaAddress(file)).address;
  link.download = file.name;
  link.click();
  // The browser reads it a moment later.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
