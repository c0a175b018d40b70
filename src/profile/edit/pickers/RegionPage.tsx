import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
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
import { LetterIndex, scrollToLetter } from '@/ui_kit/lists/LetterIndex';
import styles from './RegionPage.module.css';
import { keptRegion, locatedRegion } from './regions';

export interface RegionQuestion {
  title: string;
  areas: readonly Area[];
  /** The countries of the world, with an index of letters and the way to where the user is. */
  isWorld?: boolean;
}

/** A country, then its provinces, then their cities. Answers with the area that has none below it. */
export default observer(function RegionPage({ options }: { options: RegionQuestion }) {
  const { title, areas, isWorld = false } = options;
  const close = useClose<Area>();
  const choose = async (area: Area) => {
    if (area.children.length === 0) return close(area);
    const next: RegionQuestion = { title: regionName(area.name, area.code), areas: area.children };
    const chosen = await openScreen<RegionQuestion, Area>(async () => ({ default: RegionPage }), next);
    if (chosen) close(chosen);
  };
  return (
    <Page title={title} scrolls={!isWorld} testId="choose_region">
      {isWorld ? (
        <World areas={areas} onChoose={choose} />
      ) : (
        <div className={styles.end}>
          <Rows areas={areas} onChoose={choose} />
        </div>
      )}
    </Page>
  );
}) as React.ComponentType<{ options: RegionQuestion }>;

interface AreasProps {
  areas: readonly Area[];
  onChoose: (area: Area) => void;
}

const World = observer(function World({ areas, onChoose }: AreasProps) {
  const list = useRef<HTMLDivElement>(null);
  const groups = groupByLetter(inOrder(areas));
  return (
    <>
      <div ref={list} className={styles.list} data-scroller>
        <Located onChoose={onChoose} />
        {[...groups].map(([letter, countries]) => (
          <section
            key={letter}
            className={styles.section}
            data-letter={letter}
            style={{ containIntrinsicHeight: w(37 + 40 * countries.length) }}
          >
            <h2 className={styles.letter}>{letter}</h2>
            <Rows areas={countries.map(({ area }) => area)} onChoose={onChoose} />
          </section>
        ))}
      </div>
      <LetterIndex
        className={styles.index}
        letters={[...groups.keys()]}
        onLetter={(letter) => scrollToLetter(list.current, letter)}
      />
    </>
  );
});

/** English names come in another order than the Chinese ones, in which the table stands. */
function inOrder(areas: readonly Area[]): { name: string; area: Area }[] {
  const named = areas.map((area) => ({ name: regionName(area.name, area.code), area }));
  return texts.language === 'zh' ? named : named.sort((one, other) => (one.name < other.name ? -1 : 1));
}

const Rows = observer(function Rows({ areas, onChoose }: AreasProps) {
  return inOrder(areas).map(({ name, area }) => (
    <Pressable key={area.code + area.name} className={styles.row} press="row" onClick={() => onChoose(area)}>
      {name}
    </Pressable>
  ));
});

/** Each step of the way to where the user is can be chosen. It has its room before anybody knows: what follows stays. */
const Located = observer(function Located({ onChoose }: Pick<AreasProps, 'onChoose'>) {
  const services = useServices();
  const [path, setPath] = useState<Area[]>([]);
  const { position, isAllowed } = services.location;
  const [hasRoom] = useState(position !== undefined || isAllowed);
  useEffect(() => {
    const show = (found: Area[]) => found.length > 0 && setPath(found);
    keptRegion()
      .then(show)
      .then(() => locatedRegion(services))
      .then(show)
      .catch(services.reportError);
  }, [services]);
  if (!hasRoom) return null;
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
