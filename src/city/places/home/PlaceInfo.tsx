/*
 * Shows the practical details of a place and the actions that go with them. The place is passed in
 * complete, so nothing is loaded here. Navigation opens a sheet with the address and coordinates,
 * and a call goes through a confirmation dialog first. Checking in is left to the parent, which
 * also decides whether it is offered.
 */
import { observer } from 'mobx-react-lite';
import type { PlaceDetail } from '@/api/client/club';
import { type TextKey, t } from '@/app/texts/texts';
import { openNavigationSheet } from '@/map/navigation/openNavigationSheet';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { CallConfirmDialog } from '@/ui_kit/dialogs/CallConfirmDialog';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { Icon } from '@/ui_kit/images/Icon';
import { ExpandableText } from '@/ui_kit/richtext/ExpandableText';
import styles from './PlaceInfo.module.css';

interface PlaceInfoProps {
  place: PlaceDetail;
  /** Undefined if the place has closed. */
  onCheckIn?: () => void;
}

/** A place's address, phone number and description, with buttons for navigation, calls and check-ins. */
export const PlaceInfo = observer(function PlaceInfo({ place, onCheckIn }: PlaceInfoProps) {
  const { locationAddress, distance, contactPhone, description, lat, lng } = place;
  // The address doubles as the title of the destination.
  const navigate = () => openNavigationSheet({ title: locationAddress, latitude: lat, longitude: lng });
  const call = () => showRoundedBottomSheet(<CallConfirmDialog phone={contactPhone} />);
  // Optional parts depend on their values: an empty distance, phone number or description removes
  // its element, including the call button or the heading. The address and the map button are
  // shown regardless.
  return (
    <>
      <div className={styles.where}>
        <p className={styles.address}>
          {locationAddress}
          {distance && <small>{t('placeDistance', { x: distance })}</small>}
        </p>
        <ContactButton icon="club_navi" text="placeMap" onClick={navigate} />
        {contactPhone && <ContactButton icon="club_phone" text="placePhone" onClick={call} />}
      </div>
      {description && (
        <section className={styles.about}>
          <h2>{t('placeDescription')}</h2>
          <ExpandableText className={styles.description} text={description} />
        </section>
      )}
      {onCheckIn && (
        <Pressable className={styles.checkIn} onClick={onCheckIn}>
          <Icon name="assets/images/icon_camera_26.svg" width={23} />
          {t('checkInInvitation')}
        </Pressable>
      )}
    </>
  );
});

/**
 * `icon` is a file name without folder and extension: 'club_phone' becomes
 * assets/images/club_phone.svg. `text` is a key that gets translated here, not the label itself.
 */
const ContactButton = observer(function ContactButton(props: {
  icon: string;
  text: TextKey;
  onClick: () => void;
}) {
  return (
    <Pressable className={styles.way} onClick={props.onClick}>
      <Icon name={`assets/images/${props.icon}.svg`} width={20} color="var(--violet)" />
      {t(props.text)}
    </Pressable>
  );
});
