import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { bannedWordIn } from './bannedWords';

/** If a text for the profile contains a banned word, shows a dialog with that word and resolves to false. */
export async function ensureNoBannedWords(text: string): Promise<boolean> {
  const word = bannedWordIn(text);
  if (word) await showTipDialog(t('sensitiveWord', { x: word }));
  return !word;
}
