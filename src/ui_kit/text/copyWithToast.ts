import { t } from '@/app/texts/texts';
import { copyText } from '@/device/clipboard';
import { showToast } from '../feedback/overlay';

/** Copies text to the clipboard and then shows `message`, or an error if the browser refuses to copy. */
export async function copyWithToast(text: string, message: string): Promise<void> {
  try {
    await copyText(text);
    showToast(message);
  } catch {
    showToast(t('errorOccurred'));
  }
}
