import { createMediaUrl } from './mediaFile';

/** Saves a picture or video in the user's downloads. Phones also show it in their gallery. */
export async function saveFile(file: File): Promise<void> {
  const link = document.createElement('a');
  link.href = (await createMediaUrl(file)).url;
  link.download = file.name;
  link.click();
  // Revoke the URL later, because the browser reads the file only after this function has returned.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
