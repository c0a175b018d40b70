import { reaction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { pickMention } from './pickMention';

const MAX_MENTIONS = 10;

export async function insertPickedMention(input: RichInputState): Promise<void> {
  const atSignCount = input.text.split('@').length - 1;
  if (atSignCount >= MAX_MENTIONS) return showToast(t('mentionLimit'));
  const user = await pickMention();
  if (user) input.addMention(user);
  input.focus();
}

/**
 * Opens the picker when the user types an "@" at the end of the text. Removes the typed "@", because a
 * mention has its own.
 */
export const pickMentionOnAtSign = (input: RichInputState): Disposer =>
  reaction(
    () => input.text,
    (text, previousText) => {
      if (text !== `${previousText}@`) return;
      input.deleteBackward();
      void insertPickedMention(input);
    },
  );
