import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { bannedWordIn } from './bannedWords';

/**
 * Shows a dialog if a text for the profile contains a banned word, and resolves to whether it contains none.
 */
export async function ensureNoBannedWords(text: string): Promise<boolean> {
  const word = bannedWordIn(text);
  if (word) await showTipDialog(t('sensitiveWord', { x: word }));
  return !word;
}
