/*
 * Draws the chat cards for a shared place and for contact details. What the cards show comes from
 * the message content alone, and a tap is handled right here: a place leads to the map screen,
 * while contact details go to the clipboard. The place card also needs the chat, because the map
 * is opened on behalf of one particular message.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import type { ContactContent, LocationContent } from '@/im/contents';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { AppText } from '@/ui_kit/text/AppText';
import { copyWithToast } from '@/ui_kit/text/copyWithToast';
import { ContactIcon } from '@/ui_kit/users/ContactIcon';
import { openUntilRecalled } from '../model/openUntilRecalled';
import type { BubbleProps } from './BubbleProps';
import styles from './Card.module.css';
import { resizedImageUrl } from './ChatPicture';

export const LocationBubble = observer(function LocationBubble({
  chat,
  message,
  content,
}: BubbleProps<LocationContent>) {
  const { settings } = useServices();
  const { name, address, lat: latitude, lng: longitude } = content;
  const open = () => {
    // `openUntilRecalled` gets the number of the message as well as the function that opens the
    // map, so the open map stays tied to this message.
    void openUntilRecalled(chat.messages, message.clientMsgNo, () =>
      openNamedRoute('/other_common_map_show', { hisLatCode: latitude, hisLngCode: longitude }),
    );
  };
  // One fixed picture per theme, the same for all places. The coordinates only matter once the map
  // is opened.
  const map = `assets/source/message_map_${settings.isDark ? 'dark' : 'light'}.webp`;
  return (
    <Pressable className={`${styles.card} ${styles.location}`} onClick={open}>
      <AppImage source="asset" path={map} width={210} height={82} />
      <span className={styles.words}>
        <AppText size={13} weight="semibold">
          {name}
        </AppText>
        <AppText size={10} color="var(--secondary)">
          {address}
        </AppText>
      </span>
    </Pressable>
  );
});

/** The sender's contact details in another app. A tap copies them. */
export const ContactCardBubble = observer(function ContactCardBubble({
  content,
}: BubbleProps<ContactContent>) {
  // `text` is both shown and copied. If it is empty, the card is disabled, because there is
  // nothing to copy. An empty `icon` stays empty, since `resizedImageUrl` adds no parameters to
  // it.
  const { name, icon, text } = content;
  return (
    <Pressable
      className={`${styles.card} ${styles.contact}`}
      disabled={text === ''}
      onClick={() => void copyWithToast(text, t('copied'))}
    >
      <ContactIcon icon={resizedImageUrl(icon, 'small')} />
      <span className={styles.words}>
        <AppText size={13} weight="semibold">
          {name}
        </AppText>
        <AppText size={11} color="var(--secondary)">
          {text}
        </AppText>
      </span>
    </Pressable>
  );
});
