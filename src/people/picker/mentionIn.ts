import { reaction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { pickMention } from './pickMention';

const MAX_MENTIONS = 10;

/** Asks whom a text shall mention, and writes his name into it. */
export async function mentionIn(input: RichInputState): Promise<void> {
  if (input.text.split('@').length > MAX_MENTIONS) return showToast(t('mentionLimit'));
  const user = await pickMention();
  if (user) input.addMention(user);
  input.focus();
}

/** A typed at sign asks the same. */
export const followAtSigns = (input: RichInputState): Disposer =>
  reaction(
    () => input.text,
    (text, before) => {
      if (text !== `${before}@`) return;
      input.deleteBackward();
      void mentionIn(input);
    },
  );
