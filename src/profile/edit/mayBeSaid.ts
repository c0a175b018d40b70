import { t } from '@/app/texts/texts';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { bannedWordIn } from './bannedWords';

/** Tells the user which word his profile can't have. */
export async function mayBeSaid(text: string): Promise<boolean> {
  const word = bannedWordIn(text);
  if (word) await showTipDialog(t('sensitiveWord', { x: word }));
  return !word;
}
