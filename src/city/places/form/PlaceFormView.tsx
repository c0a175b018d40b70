/*
 * Draws the fields of a place form and keeps no state of its own. What it shows is read from the
 * `PlaceForm` it receives, and edits go back through `form.change`, after which the observer
 * components draw the new values. The picture boxes, the contacts, the category and the location
 * get the whole form, because they need more of it than one value. Sending is left to the parent:
 * the button at the end only calls `onSubmit`.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { type TextKey, t } from '@/app/texts/texts';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { Icon } from '@/ui_kit/images/Icon';
import { AppTextArea } from '@/ui_kit/inputs/AppTextArea';
import { AppTextField } from '@/ui_kit/inputs/AppTextField';
import { categoryLabels } from '../categories';
import { ContactFields } from './ContactFields';
import { PictureBox } from './PictureBox';
import { PlaceCategorySheet } from './PlaceCategorySheet';
import type { PlaceForm } from './PlaceForm';
import styles from './PlaceFormView.module.css';

interface PlaceFormViewProps {
  form: PlaceForm;
  /** Whether the button looks enabled. If it doesn't, tapping it shows what is missing. */
  isReady: boolean;
  /**
   * Can be called while `isReady` is false, so the handler has to check the form itself before it
   * sends anything.
   */
  onSubmit: () => void;
}

/** The fields of the forms that add and edit a place. */
export const PlaceFormView = observer(function PlaceFormView(props: PlaceFormViewProps) {
  const { form, isReady, onSubmit } = props;
  // `change` is called here without its object, so it must stay bound to the form. `hasFixedName`
  // locks the category as well as the name.
  const { place, change, hasFixedName } = form;
  return (
    <div className={styles.form}>
      <Section label="placeType" isRequired>
        <Category form={form} isFixed={hasFixedName} />
      </Section>
      <Section label="placeName" isRequired>
        <AppTextField
          className={styles.field}
          value={place.name}
          onChange={(name) => change({ name })}
          hint={t('placeNameHint')}
          maxLength={30}
          readOnly={hasFixedName}
          testId="place_name"
        />
      </Section>
      <div className={styles.pictures}>
        <Section label="placeLogo" isRequired>
          <PictureBox form={form} field="logoUrl" />
        </Section>
        <Section label="placeCover">
          <PictureBox form={form} field="coverUrl" />
        </Section>
      </div>
      <Section label="contactInfo">
        <ContactFields form={form} />
      </Section>
      <Section label="placeDescription" isRequired>
        <AppTextArea
          className={styles.field}
          value={place.description}
          onChange={(description) => change({ description })}
          hint={t('placeDescriptionHint')}
          maxLength={2000}
          minLines={4}
          maxLines={12}
        />
      </Section>
      <Section label="placeLocation" isRequired>
        <Location form={form} />
      </Section>
      <GradientActionButton width={345} height={36} enabled={isReady} onClick={onSubmit}>
        {t('placeSubmit')}
      </GradientActionButton>
    </div>
  );
});

interface SectionProps {
  label: TextKey;
  isRequired?: boolean;
  children: ReactNode;
}

/**
 * The star is only a visual mark. Adding `isRequired` to a section doesn't make the form check
 * that field.
 */
const Section = observer(function Section({ label, isRequired = false, children }: SectionProps) {
  return (
    <section className={styles.section}>
      <h2>
        {t(label)}
        {isRequired && <i>*</i>}
      </h2>
      {children}
    </section>
  );
});

interface FormProps {
  form: PlaceForm;
}

const Category = observer(function Category({ form, isFixed }: FormProps & { isFixed: boolean }) {
  // Undefined for a category without a label. The row below then shows the hint and is marked as
  // empty.
  const label = categoryLabels.get(form.place.placeCategory);
  // A fixed category is plain text without the arrow, so it can't open the sheet.
  if (isFixed) return <div className={styles.choice}>{label && t(label)}</div>;
  const choose = async () => {
    const { placeCategory } = form.place;
    const chosen = await showRoundedBottomSheet<PlaceCategory>(
      <PlaceCategorySheet selected={placeCategory} />,
      { radius: 15 },
    );
    // A falsy result, as when nothing was chosen, leaves the current category in place.
    if (chosen) form.change({ placeCategory: chosen });
  };
  return (
    <Pressable className={styles.choice} press="none" data-empty={!label} onClick={choose}>
      {t(label ?? 'placeTypeHint')}
      <Icon name="assets/images/arrow_right_filter_12.svg" width={14} color="var(--placeholder)" />
    </Pressable>
  );
});

/** The user first selects the position on the map. Then they can edit its address. */
const Location = observer(function Location({ form }: FormProps) {
  // `position.pick` is passed on as a bare handler below. That works because `PositionPicker`
  // binds its methods.
  const { place, hasPosition, change, position } = form;
  const arrow = <Icon name="assets/images/button_right_9.svg" width={10} color="var(--placeholder)" />;
  // Until there is a position, the address can't be typed: the whole row is a button that opens
  // the map. An address that is already known is still shown instead of the hint.
  if (!hasPosition)
    return (
      <Pressable
        className={styles.choice}
        press="none"
        data-empty={!place.locationAddress}
        onClick={position.pick}
      >
        {place.locationAddress || t('placeLocationHint')}
        {arrow}
      </Pressable>
    );
  // Typing changes only the form's address, not the picker's `foundAddress`. The two then differ,
  // which is how the picker recognises an address to keep when another point is selected.
  return (
    <AppTextField
      className={styles.field}
      value={place.locationAddress}
      onChange={(locationAddress) => change({ locationAddress })}
      hint={t(position.isAddressUnknown ? 'locationReadFailed' : 'placeLocationHint')}
      label={t('placeLocation')}
      maxLength={60}
      end={
        <Pressable label={t('placeLocationHint')} onClick={position.pick}>
          {arrow}
        </Pressable>
      }
    />
  );
});
