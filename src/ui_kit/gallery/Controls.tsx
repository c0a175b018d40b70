/*
 * Renders the input components in fixed states next to samples that can be operated. The four
 * state values live in `Controls` and several samples share one, so a change in one sample shows
 * at once in its counterpart. Buttons have no handlers here, because only their looks matter.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { t } from '@/app/texts/texts';
import { AppButton } from '../buttons/AppButton';
import { GradientActionButton } from '../buttons/GradientActionButton';
import { GradientButton } from '../buttons/GradientButton';
import { LoadingLogo } from '../feedback/LoadingLogo';
import { AppCheckbox } from '../inputs/AppCheckbox';
import { AppSwitch } from '../inputs/AppSwitch';
import { AppTextArea } from '../inputs/AppTextArea';
import { AppTextField } from '../inputs/AppTextField';
import { TabLabels } from '../panels/TabLabels';
import styles from './gallery.module.css';
import { Section } from './Section';

/**
 * Both the initial text of the second phone field and the only value that marks it invalid.
 * Changing one digit clears the error, and typing the same number again brings it back.
 */
const INVALID_PHONE = '11800138000';

/** The section of the UI kit's gallery with buttons, text fields, tabs and switches in all their states. */
export const Controls = observer(function Controls() {
  // One value drives the switches and checkboxes in opposite pairs. The inverted ones negate in
  // both directions: turning the "Off" switch on calls `setOn(false)`, after which that switch
  // shows on and the "On" switch shows off. The "Unknown" switch keeps the value `undefined`
  // whatever `isOn` is.
  const [isOn, setOn] = useState(true);
  // Both rows of tabs use this index, so selecting the second label in one row also selects the
  // second in the other.
  const [tab, setTab] = useState(0);
  // Shared by the first editable phone field and the text area, so text typed in one appears in
  // the other. The field above them has a fixed empty value and ignores changes, so that its hint
  // stays visible.
  const [phone, setPhone] = useState('138001');
  // Separate from `phone`, so that editing the valid field doesn't affect the error sample.
  const [wrongPhone, setWrongPhone] = useState(INVALID_PHONE);
  // Common size of the five small buttons. The radius is half the height, which makes the ends
  // fully round: 30 / 2 = 15.
  const small = { height: 30, radius: 15, labelSize: 11.5, width: 62 };
  return (
    <>
      <Section title="Buttons">
        <div className={styles.two}>
          <GradientActionButton width={165} height={42}>
            {t('logIn')}
          </GradientActionButton>
          <AppButton height={42} radius={21} labelSize={14}>
            {t('logIn')}
          </AppButton>
          <GradientActionButton width={165} height={42} enabled={false}>
            {t('logIn')}
          </GradientActionButton>
          <GradientActionButton width={165} height={42} busy>
            {t('logIn')}
          </GradientActionButton>
        </div>
        <div className={styles.spread}>
          <AppButton {...small}>{t('cancel')}</AppButton>
          <AppButton {...small} kind="secondary">
            {t('cancel')}
          </AppButton>
          <AppButton {...small} kind="secondary" borderColor="var(--primary)" labelColor="var(--primary)">
            {t('cancel')}
          </AppButton>
          <AppButton {...small} disabled>
            {t('cancel')}
          </AppButton>
          <GradientButton {...small}>{t('cancel')}</GradientButton>
        </div>
      </Section>
      <Section title="Fields">
        <div className={styles.stack}>
          <AppTextField value="" onChange={() => {}} hint={t('enterPhone')} />
          <AppTextField value={phone} onChange={setPhone} keyboard="tel" clearable label="Phone" />
          <AppTextField
            value={wrongPhone}
            onChange={setWrongPhone}
            keyboard="tel"
            clearable
            isInvalid={wrongPhone === INVALID_PHONE}
            label="Phone"
          />
          <AppTextArea
            value={phone}
            onChange={setPhone}
            maxLines={4}
            minLines={2}
            maxLength={20}
            hint="Lines"
          />
        </div>
      </Section>
      <Section title="Tabs">
        <TabLabels labels={[t('follow'), t('fans')]} selected={tab} onSelect={setTab} />
        <TabLabels wide labels={[t('users'), t('posts'), t('places')]} selected={tab} onSelect={setTab} />
      </Section>
      <Section title="Switch, checkbox">
        <div className={styles.row}>
          <AppSwitch value={!isOn} onChange={(value) => setOn(!value)} label="Off" />
          <AppSwitch value={isOn} onChange={setOn} label="On" />
          <AppSwitch value={undefined} onChange={setOn} label="Unknown" />
          <AppCheckbox checked={!isOn} onChange={(value) => setOn(!value)}>
            {t('cancel')}
          </AppCheckbox>
          <AppCheckbox checked={isOn} onChange={setOn}>
            {t('cancel')}
          </AppCheckbox>
        </div>
      </Section>
      <Section title="Loading">
        <div className={styles.two}>
          <div className={styles.tile}>
            <LoadingLogo size={50} />
          </div>
          <div className={styles.tile}>
            <LoadingLogo />
          </div>
        </div>
      </Section>
    </>
  );
});
