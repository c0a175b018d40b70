import { findBannedWord } from '@/app/texts/bannedProfileWords';
import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';

/** Resolves to false if the text contains a banned word, and shows a dialog with that word. */
export async function ensureNoBannedWords(text: string): Promise<boolean> {
  const word = findBannedWord(text);
  if (word) await showTipDialog(t('sensitiveWord', { x: word }));
  return !word;
}
