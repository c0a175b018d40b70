/*
 * Lets the user edit and send the chat text without leaving the emoji panel. Both buttons act on
 * the `target` they are given and keep no state of their own. Rendering reads `input.text`, and
 * blank text disables the send button.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Icon } from '@/ui_kit/images/Icon';
import { isBlank } from '@/ui_kit/text/isBlank';
import type { ChatInputTarget } from '../input/ChatInputTarget';
import styles from './EmojiKeys.module.css';

/** The delete and send buttons of the emoji panel. */
export const EmojiKeys = observer(function EmojiKeys({ target }: { target: ChatInputTarget }) {
  const { input } = target;
  // Shared by both buttons so that they match. The radius is half the height, 14 of 28, which
  // makes the ends fully round.
  const shape = { width: 60, height: 28, radius: 14 };
  return (
    <div className={styles.keys}>
      <AppButton
        {...shape}
        kind="secondary"
        borderColor="var(--outline)"
        labelColor="var(--icon)"
        label={t('deleteIt')}
        onClick={() => input.deleteBackward()}
      >
        <Icon name="assets/images/message_delete.svg" width={26} height={18} />
      </AppButton>
      <AppButton
        {...shape}
        labelSize={11}
        disabled={isBlank(input.text)}
        onClick={() => void target.sendText()}
      >
        {t('send')}
      </AppButton>
    </div>
  );
});
