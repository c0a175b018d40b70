/*
 * Lets the user pick a region from lettered groups, from search results or from the current
 * location, and closes the page with the choice. The controller's `query` decides what is visible:
 * the search results if it has text, otherwise the tabs with their groups. Each of the three
 * sources calls the same `choose` function, so the opener gets a result of the same shape from all
 * of them.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { regionName } from '@/regions/regionName';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { SearchField } from '@/ui_kit/inputs/SearchField';
import { Page } from '@/ui_kit/layout/Page';
import { w } from '@/ui_kit/layout/units';
import { LetterIndex } from '@/ui_kit/lists/LetterIndex';
import { KeywordHighlightText } from '@/ui_kit/richtext/KeywordHighlightText';
import { useCity } from '../main/CityTabController';
import type { Region } from '../Region';
import { RegionSwitcherController, type RegionTab } from './RegionSwitcherController';
import styles from './RegionSwitcherPage.module.css';

// These heights are in units of 1/375 of the screen width.
const GROUP_HEADING_HEIGHT = 27;
/**
 * Together with the heading, this estimates the height of a group before the browser lays out its
 * contents. A group of 3 regions gets 27 + 48 * 3 = 171 units. Keep both constants equal to the
 * real heights in the styles, or the scroll length and the letter positions can shift as groups
 * are rendered.
 */
const REGION_ROW_HEIGHT = 48;

/** Lets the user select the region that the City tab shows. */
export default observer(function RegionSwitcherPage() {
  const switcher = usePageController(() => new RegionSwitcherController());
  const close = useClose<{ area: Region }>();
  // Copies just the two fields, so that nothing else a region object may carry reaches the opener.
  const choose = ({ name, adminCode }: Region) => close({ area: { name, adminCode } });
  // `query` is trimmed, while the search field shows the raw `text`. Typing only spaces therefore
  // keeps the tabs visible. `tab` is also the key of `Regions`, so switching tabs mounts a new
  // list that starts at the top.
  const { tab, query } = switcher;
  return (
    <Page bar={false} scrolls={false} testId="change_city">
      <div className={styles.page}>
        <header className={styles.bar}>
          <NavBackButton />
          <SearchField
            value={switcher.text}
            onChange={switcher.search}
            action="search"
            hint={t('searchRegions')}
          />
        </header>
        {query ? (
          <SearchResults switcher={switcher} onChoose={choose} />
        ) : (
          <>
            <div className={styles.tabs} role="tablist">
              <TabLabel switcher={switcher} tab="mainland" />
              <TabLabel switcher={switcher} tab="overseas" />
            </div>
            <Regions key={tab} switcher={switcher} onChoose={choose} />
          </>
        )}
      </div>
    </Page>
  );
});

interface SwitcherProps {
  switcher: RegionSwitcherController;
}
/**
 * `onChoose` takes the original `Region`, not the translated name on the button, so the result
 * doesn't depend on the app's language.
 */
interface ListProps extends SwitcherProps {
  onChoose: (region: Region) => void;
}

const TabLabel = observer(function TabLabel({ switcher, tab }: SwitcherProps & { tab: RegionTab }) {
  return (
    <Pressable
      className={styles.tab}
      press="none"
      role="tab"
      aria-selected={switcher.tab === tab}
      onClick={() => switcher.select(tab)}
    >
      {t(tab)}
    </Pressable>
  );
});

const Regions = observer(function Regions({ switcher, onChoose }: ListProps) {
  // The sections and the letter index both follow the key order of this map, so they can't
  // disagree. The index has one extra entry, '↑', in front, which has no section with that letter.
  const { groups, tab } = switcher;
  // `LetterIndex` needs the scrolling element itself. Each section in it carries its letter in
  // `data-letter`.
  const list = useRef<HTMLDivElement>(null);
  return (
    <div className={styles.body}>
      <div ref={list} className={styles.list} data-scroller>
        {tab === 'mainland' && <CurrentRegion onChoose={onChoose} />}
        {[...groups].map(([letter, regions]) => (
          <section
            key={letter}
            className={styles.group}
            data-letter={letter}
            style={{ containIntrinsicHeight: w(GROUP_HEADING_HEIGHT + REGION_ROW_HEIGHT * regions.length) }}
          >
            <h2>{letter}</h2>
            {regions.map(({ name, region }) => (
              <Pressable key={name} className={styles.region} press="row" onClick={() => onChoose(region)}>
                {name}
              </Pressable>
            ))}
          </section>
        ))}
      </div>
      <LetterIndex className={styles.letters} letters={['↑', ...groups.keys()]} list={list} />
    </div>
  );
});

/** A button that selects the region where the user is. While it is unknown, a tap locates the user. */
const CurrentRegion = observer(function CurrentRegion({ onChoose }: Pick<ListProps, 'onChoose'>) {
  const city = useCity();
  // The first tap without a known region only starts locating and leaves the page open. Once
  // `region` is set, this component renders again with the region's name, and another tap chooses
  // it.
  const { region } = city.userRegion;
  return (
    <section className={styles.here}>
      <h2>{t('currentLocation')}</h2>
      <Pressable className={styles.chip} onClick={() => (region ? onChoose(region) : void city.locateUser())}>
        <AppImage source="asset" path="assets/images/city_location_15.svg" width={15} />
        {region ? regionName(region.name) : t('regionEnableLocation')}
      </Pressable>
    </section>
  );
});

const SearchResults = observer(function SearchResults({ switcher, onChoose }: ListProps) {
  // `query` also serves as the key of the list, so every new query mounts a fresh list, scrolled
  // to the top.
  const { found, query } = switcher;
  if (found.length === 0) return <p className={styles.nothing}>{t('noResults')}</p>;
  return (
    <div key={query} className={styles.list} data-scroller>
      {found.map(({ name, region }) => (
        <Pressable key={name} className={styles.region} press="row" onClick={() => onChoose(region)}>
          <KeywordHighlightText text={name} keyword={query} />
        </Pressable>
      ))}
    </div>
  );
});
