import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { showToast } from '../feedback/overlay';

/**
 * Copies text to the clipboard and then shows `message`, which is the copied text by default. If the browser
 * refuses to copy, shows an error.
 */
export async function copyWithToast(text: string, message = text): Promise<void> {
  try {
    await copyText(text);
    showToast(message);
  } catch {
    showToast(t('errorOccurred'));
  }
}
