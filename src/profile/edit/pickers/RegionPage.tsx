import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { Area } from '@/api/schema/gen/system/v1/system_pb';
import { openScreen } from '@/app/navigation/openScreen';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { groupByLetter } from '@/app/texts/indexLetter';
import { t, texts } from '@/app/texts/texts';
import { regionName } from '@/regions/regionName';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Page } from '@/ui_kit/layout/Page';
import { w } from '@/ui_kit/layout/units';
import { LetterIndex } from '@/ui_kit/lists/LetterIndex';
import styles from './RegionPage.module.css';
import { cachedUserArea, locateUserArea } from './regions';

// In units of 1/375 of the screen width. The browser uses these heights for sections outside the viewport.
const LETTER_HEIGHT = 37;
const ROW_HEIGHT = 40;

export interface RegionPageOptions {
  title: string;
  areas: readonly Area[];
  /**
   * Whether `areas` contains all countries. If so, the page also has an alphabetical index and the user's
   * current location.
   */
  isWorld?: boolean;
}

/**
 * A page on which the user chooses an area, such as a country. If the area has parts, another page opens for
 * them. `openScreen` returns the last chosen area.
 */
export default observer(function RegionPage({ options }: { options: RegionPageOptions }): ReactNode {
  const { title, areas, isWorld = false } = options;
  const close = useClose<Area>();
  const choose = async (area: Area) => {
    if (area.children.length === 0) return close(area);
    const parts: RegionPageOptions = { title: regionName(area.name, area.code), areas: area.children };
    const chosen = await openScreen<RegionPageOptions, Area>(async () => ({ default: RegionPage }), parts);
    if (chosen) close(chosen);
  };
  return (
    <Page title={title} scrolls={!isWorld} testId="choose_region">
      {isWorld ? (
        <WorldAreas areas={areas} onChoose={choose} />
      ) : (
        <div className={styles.end}>
          <AreaRows areas={sortedByName(areas)} onChoose={choose} />
        </div>
      )}
    </Page>
  );
});

interface WorldAreasProps {
  areas: readonly Area[];
  onChoose: (area: Area) => void;
}

const WorldAreas = observer(function WorldAreas({ areas, onChoose }: WorldAreasProps) {
  const list = useRef<HTMLDivElement>(null);
  const groups = groupByLetter(sortedByName(areas));
  return (
    <>
      <div ref={list} className={styles.list} data-scroller>
        <CurrentLocation onChoose={onChoose} />
        {[...groups].map(([letter, countries]) => (
          <section
            key={letter}
            className={styles.section}
            data-letter={letter}
            style={{ containIntrinsicHeight: w(LETTER_HEIGHT + ROW_HEIGHT * countries.length) }}
          >
            <h2 className={styles.letter}>{letter}</h2>
            <AreaRows areas={countries} onChoose={onChoose} />
          </section>
        ))}
      </div>
      <LetterIndex className={styles.index} letters={[...groups.keys()]} list={list} />
    </>
  );
});

interface NamedArea {
  /** In the app's language. */
  name: string;
  area: Area;
}

function sortedByName(areas: readonly Area[]): NamedArea[] {
  const named = areas.map((area) => ({ name: regionName(area.name, area.code), area }));
  // The areas are already sorted by their Chinese names.
  if (texts.language === 'zh') return named;
  return named.sort((one, other) => (one.name < other.name ? -1 : 1));
}

interface AreaRowsProps {
  areas: readonly NamedArea[];
  onChoose: (area: Area) => void;
}

const AreaRows = ({ areas, onChoose }: AreaRowsProps) =>
  areas.map(({ name, area }) => (
    <Pressable key={area.code + area.name} className={styles.row} press="row" onClick={() => onChoose(area)}>
      {name}
    </Pressable>
  ));

/**
 * The user's current country, province and city, each as a button. The space is reserved from the start, so
 * that the list below doesn't move when the location is known.
 */
const CurrentLocation = observer(function CurrentLocation({ onChoose }: Pick<AreaRowsProps, 'onChoose'>) {
  const services = useServices();
  const [path, setPath] = useState<Area[]>([]);
  const { position, isAllowed } = services.location;
  const [isReserved] = useState(position !== undefined || isAllowed);
  useEffect(() => {
    const showRegion = async () => {
      setPath(await cachedUserArea());
      const located = await locateUserArea(services);
      if (located.length > 0) setPath(located);
    };
    showRegion().catch(services.reportError);
  }, [services]);
  if (!isReserved) return null;
  return (
    <section className={styles.located} data-shown={path.length > 0}>
      <h2>{t('currentLocation')}</h2>
      <div className={styles.chips}>
        {path.map((area) => (
          <Pressable key={area.code + area.name} className={styles.chip} onClick={() => onChoose(area)}>
            <AppImage source="asset" path="assets/images/city_location_15.svg" width={15} />
            <span>{regionName(area.name, area.code)}</span>
          </Pressable>
        ))}
      </div>
    </section>
  );
});
