/*
 * Builds the filter page from the tables in `criteria.ts`: `Criteria` walks through a table, and
 * `componentsByKind` picks the control that fits the `kind` of an entry. The controls read their
 * values from `filter.edited` and write through the methods of the one `FilterController` that the
 * page creates, so they keep no values of their own. Components that read `edited` are MobX
 * observers and render again when it changes; `Criteria` reads just the fixed tables and needs no
 * observer. The save button ends the page with the result of `filter.save()`.
 */
import { observer } from 'mobx-react-lite';
import type { ComponentType, ReactNode } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { AppSwitch } from '@/ui_kit/inputs/AppSwitch';
import { RangeSlider } from '@/ui_kit/inputs/RangeSlider';
import { LanguagePicker } from '@/ui_kit/languages/LanguagePicker';
import { languageNames } from '@/ui_kit/languages/languages';
import { Page } from '@/ui_kit/layout/Page';
import { makeDefaultFilter } from '../UserFilter';
import {
  type ChoiceName,
  type CriterionName,
  criteria,
  generalCriteria,
  memberCriteria,
  type RangeName,
  type SwitchName,
} from './criteria';
import { FilterController } from './FilterController';
import styles from './FilterPage.module.css';
import { mbtiMatches } from './mbtiMatches';
import { rangeLabel } from './rangeLabel';

/** Edits the filter of the map and the lists of people nearby. */
export default observer(function FilterPage({ selectedFilter }: PageProps<'/map_filter_page'>) {
  // Starts from the filter that the route passes in, or from the default filter if the route has
  // none.
  const filter = usePageController(
    (services) => new FilterController(services, selectedFilter ?? makeDefaultFilter()),
  );
  const close = useClose();
  const { edited, isMember } = filter;
  // `filter.save()` runs on the click, not while rendering, and its return value becomes the
  // result with which the page closes.
  const save = (
    <Pressable className={styles.save} onClick={() => close(filter.save())}>
      {t('save')}
    </Pressable>
  );
  // With the filter off, `inert` keeps clicks and focus away from the criteria. The members'
  // section is only marked as faint for other users and not made inert, because it also holds a
  // criterion with `isFree`, the age, which must keep responding.
  return (
    <Page title={t('filters')} end={save} testId="filter_page">
      <Row title="filterToggle" hint="filterToggleHint">
        <AppSwitch value={edited.isOpen} onChange={filter.setOpen} label={t('filterToggle')} />
      </Row>
      <div className={styles.divider} />
      <div className={styles.criteria} data-faint={!edited.isOpen} inert={!edited.isOpen}>
        <h2 className={styles.heading}>{t('filterAdvanced')}</h2>
        <Criteria filter={filter} of={generalCriteria} />
        <div className={styles.divider} />
        <h2 className={styles.heading}>
          {t('vipPerkFilters')}
          <AppImage source="asset" path="assets/images/icon_mark_vip.svg" width={20} height={13} />
        </h2>
        {/* If the filter is off, the outer element is already faint. */}
        <div className={styles.criteria} data-faint={edited.isOpen && !isMember}>
          <Criteria filter={filter} of={memberCriteria} />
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
  /**
   * The control or value that follows the title in the row.
   */
  children: ReactNode;
}

/**
 * Takes text keys rather than finished texts and translates them itself. Without a hint, the small
 * text is left out entirely.
 */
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

/**
 * Limits `name` to the criteria of one kind, which gives `criteria[name]` and
 * `filter.edited[name]` the types that a component relies on. `CriterionProps<RangeName>`, for
 * example, accepts "height", "weight" and "age".
 */
type CriterionProps<Name extends CriterionName> = FilterProps & { name: Name };

const Switch = observer(function Switch({ filter, name }: CriterionProps<SwitchName>) {
  const { title, hint } = criteria[name];
  return (
    <Row title={title} hint={hint}>
      <AppSwitch
        value={filter.edited[name]}
        onChange={(isOn) => filter.setSwitch(name, isOn)}
        label={t(title)}
      />
    </Row>
  );
});

const Languages = observer(function Languages({ filter, name }: CriterionProps<'languages'>) {
  // A list that isn't set is treated like an empty one. Joining no names gives an empty text,
  // which is falsy, so the row then shows "notSet".
  const chosen = filter.edited[name] ?? [];
  const names = chosen.length > 0 ? languageNames(chosen) : [];
  // The sheet gets the controller rather than the list, so a choice in the sheet changes `edited`
  // directly. The row needs no result from the sheet and ignores it.
  return (
    <Pressable
      className={styles.row}
      press="none"
      onClick={() => void showRoundedBottomSheet(<LanguageSheet filter={filter} name={name} />)}
    >
      {t(criteria[name].title)}
      <span className={styles.value}>
        <span className={styles.names}>{names.join(t('listComma')) || t('notSet')}</span>
        <Icon name="assets/images/arrow_right_filter_12.svg" width={12} />
      </span>
    </Pressable>
  );
});

/**
 * Reads the chosen languages itself, as an observer. The element is created once, on the click,
 * and would otherwise keep showing the old choice.
 */
const LanguageSheet = observer(function LanguageSheet({ filter, name }: CriterionProps<'languages'>) {
  return (
    <LanguagePicker
      chosen={filter.edited[name] ?? []}
      onChange={(languages) => filter.setList(name, languages)}
    />
  );
});

const Range = observer(function Range({ filter, name }: CriterionProps<RangeName>) {
  const { title, limits, unit } = criteria[name];
  // A bound that isn't set falls back to the limit on its side. With the height limits 120 and 240
  // and only `heightMin` set to 150, the value is [150, 240] and the label "≥150cm".
  const value = [filter.edited[`${name}Min`] ?? limits[0], filter.edited[`${name}Max`] ?? limits[1]] as const;
  // A unit such as "cm" goes to both the label and the handles. A unit with a `word`, as for the
  // age, is translated for the label, and the handles show the bare number.
  const [labelUnit, handleUnit] = typeof unit === 'string' ? [unit, unit] : [t(unit.word), ''];
  return (
    <>
      <Row title={title}>
        <span className={styles.value}>{rangeLabel(value, limits, labelUnit)}</span>
      </Row>
      <RangeSlider
        label={t(title)}
        value={value}
        limits={limits}
        onChange={(moved) => filter.setRange(name, moved)}
        unit={handleUnit}
      />
    </>
  );
});

const Chips = observer(function Chips({ filter, name }: CriterionProps<ChoiceName>) {
  const { title, getOptions } = criteria[name];
  // The wider type lets `includes` accept the value of an option, which may be a number or a
  // string depending on the criterion.
  const chosen: readonly (number | string)[] = filter.edited[name] ?? [];
  const matches: readonly (number | string)[] = name === 'mbti' ? mbtiMatches(filter.ownMbti) : [];
  return (
    <>
      <h3 className={styles.title}>{title === 'MBTI' ? title : t(title)}</h3>
      <div className={styles.chips}>
        {getOptions().map(({ value, label }) => (
          <Pressable
            key={value}
            className={styles.chip}
            aria-pressed={chosen.includes(value)}
            onClick={() => filter.toggle(name, value)}
          >
            {label}
            {matches.includes(value) && (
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

/**
 * `Criteria` looks up components here without a fallback, so a new `kind` in the criteria needs an
 * entry.
 */
const componentsByKind = { switch: Switch, languages: Languages, range: Range, choices: Chips };

/** Renders the controls of several criteria. */
function Criteria({ filter, of }: FilterProps & { of: Partial<typeof criteria> }) {
  // `Object.entries` keeps the order in which the table is written, so moving an entry there moves
  // its control on the page.
  return Object.entries(of).map(([name, { kind }]) => {
    // TypeScript can't infer that the component accepts this name, because both depend on `kind`.
    const Criterion = componentsByKind[kind] as ComponentType<CriterionProps<CriterionName>>;
    return <Criterion key={name} filter={filter} name={name as CriterionName} />;
  });
}
