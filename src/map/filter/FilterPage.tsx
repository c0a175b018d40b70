import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import { RangeSlider } from '@/ui_kit/inputs/RangeSlider';
import { LanguagePicker } from '@/ui_kit/languages/LanguagePicker';
import { spokenLanguages } from '@/ui_kit/languages/languages';
import { Page } from '@/ui_kit/layout/Page';
import { filterRanges, makeFilter } from '../UserFilter';
import { FilterController, type ListField, type RangeName } from './FilterController';
import styles from './FilterPage.module.css';
import { mbtiMatches, mbtiTypes, type Option, purposes, relationships, roles, zodiacSigns } from './options';
import { rangeLabel } from './rangeLabel';

/** Whom the map and the lists of people nearby show. */
export default observer(function FilterPage({ selectedFilter }: PageProps<'/map_filter_page'>) {
  const filter = usePageController(
    (services) => new FilterController(services, selectedFilter ?? makeFilter()),
  );
  const close = useClose();
  const { edited, isMember } = filter;
  const save = (
    <Pressable className={styles.save} onClick={() => close(filter.save())}>
      {t('save')}
    </Pressable>
  );
  return (
    <Page title={t('filters')} end={save} testId="filter_page">
      <Row title="filterToggle" hint="filterToggleHint">
        <AppSwitch
          value={edited.isOpen}
          onChange={(isOpen) => filter.change({ isOpen })}
          label={t('filterToggle')}
        />
      </Row>
      <div className={styles.band} />
      <div className={styles.criteria} data-faint={!edited.isOpen} inert={!edited.isOpen}>
        <h2 className={styles.heading}>{t('filterAdvanced')}</h2>
        <Row title="filterFaceVerified">
          <AppSwitch
            value={edited.isFace}
            onChange={(isFace) => filter.change({ isFace })}
            label={t('filterFaceVerified')}
          />
        </Row>
        <LanguageRow filter={filter} />
        <Chips filter={filter} title="roleFilter" field="roles" options={roles} />
        <Range filter={filter} title="height" name="height" unit="cm" />
        <Range filter={filter} title="weight" name="weight" unit="kg" />
        <div className={styles.band} />
        <h2 className={styles.heading}>
          {t('vipPerkFilters')}
          <AppImage source="asset" path="assets/images/icon_mark_vip.svg" width={20} height={13} />
        </h2>
        <div className={styles.criteria} data-faint={!isMember}>
          <MemberSwitch filter={filter} title="filterActiveUsers" field="isOnline" />
          <MemberSwitch filter={filter} title="filterVerifiedUsers" field="isVerified" />
          <MemberSwitch filter={filter} title="filterVipUsers" field="isVip" />
          <Range filter={filter} title="filterAge" name="age" unit={t('filterAgeUnit')} />
          <Chips filter={filter} title="relationshipStatus" field="relationship" options={relationships} />
          <Chips filter={filter} title="lookingFor" field="lookFor" options={purposes} />
          <Chips filter={filter} title="zodiac" field="constellation" options={zodiacSigns} />
          <MbtiChips filter={filter} />
        </div>
      </div>
    </Page>
  );
});

interface FilterProps {
  filter: FilterController;
}

interface RowProps {
  title: TextKey;
  hint?: TextKey;
  children: ReactNode;
}

const Row = observer(function Row({ title, hint, children }: RowProps) {
  return (
    <div className={styles.row}>
      <p>
        {t(title)}
        {hint && <small className={styles.hint}>{t(hint)}</small>}
      </p>
      {children}
    </div>
  );
});

interface MemberSwitchProps extends FilterProps {
  title: TextKey;
  field: 'isOnline' | 'isVerified' | 'isVip';
}

const MemberSwitch = observer(function MemberSwitch({ filter, title, field }: MemberSwitchProps) {
  return (
    <Row title={title}>
      <AppSwitch
        value={filter.edited[field]}
        onChange={(isOn) => filter.changeAsMember({ [field]: isOn })}
        label={t(title)}
      />
    </Row>
  );
});

const LanguageRow = observer(function LanguageRow({ filter }: FilterProps) {
  const { languages = [] } = filter.edited;
  const known = languages.length > 0 ? spokenLanguages() : [];
  const names = languages.flatMap((id) => known.find((language) => language.id === id)?.name ?? []);
  return (
    <Pressable
      className={styles.row}
      press="none"
      onClick={() => void showRoundedBottomSheet(<FilterLanguages filter={filter} />)}
    >
      {t('filterLanguage')}
      <span className={styles.value}>
        <span className={styles.names}>{names.join(t('listComma')) || t('notSet')}</span>
        <Icon name="assets/images/arrow_right_filter_12.svg" width={12} />
      </span>
    </Pressable>
  );
});

const FilterLanguages = observer(function FilterLanguages({ filter }: FilterProps) {
  return (
    <LanguagePicker
      chosen={filter.edited.languages ?? []}
      onChange={(languages) => filter.change({ languages })}
    />
  );
});

interface RangeProps extends FilterProps {
  title: TextKey;
  name: RangeName;
  unit: string;
}

const Range = observer(function Range({ filter, title, name, unit }: RangeProps) {
  const limits = filterRanges[name];
  const value = [filter.edited[`${name}Min`] ?? limits[0], filter.edited[`${name}Max`] ?? limits[1]] as const;
  return (
    <>
      <Row title={title}>
        <span className={styles.value}>{rangeLabel(value, limits, unit)}</span>
      </Row>
      <RangeSlider
        label={t(title)}
        value={value}
        limits={limits}
        onChange={([low, high]) => filter.change({ [`${name}Min`]: low, [`${name}Max`]: high })}
        unit={name === 'age' ? '' : unit}
      />
    </>
  );
});

interface ChipsProps extends FilterProps {
  title: TextKey | 'MBTI';
  field: ListField;
  options: readonly Option[];
  /** These suit the user. */
  matches?: readonly number[];
}

const Chips = observer(function Chips({ filter, title, field, options, matches = [] }: ChipsProps) {
  const chosen: readonly (number | string)[] = filter.edited[field] ?? [];
  return (
    <>
      <h3 className={styles.title}>{title === 'MBTI' ? title : t(title)}</h3>
      <div className={styles.chips}>
        {options.map(({ value, label }) => (
          <Pressable
            key={value}
            className={styles.chip}
            aria-pressed={chosen.includes(value)}
            onClick={() => filter.toggle(field, value)}
          >
            {typeof label === 'string' ? t(label) : label.text}
            {matches.includes(value as number) && (
              <AppImage
                className={styles.match}
                source="asset"
                path="assets/images/mbti_match.svg"
                width={33.5}
                height={18}
              />
            )}
          </Pressable>
        ))}
      </div>
    </>
  );
});

const MbtiChips = observer(function MbtiChips({ filter }: FilterProps) {
  const own = useServices().store.getInt('my_mbti');
  return <Chips filter={filter} title="MBTI" field="mbti" options={mbtiTypes} matches={mbtiMatches(own)} />;
});
