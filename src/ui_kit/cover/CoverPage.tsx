import { observer } from 'mobx-react-lite';
import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  type UIEvent,
  useRef,
  useState,
} from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { useStatusBarTone } from '../layout/statusBarTone';
import { pixelsPerUnit, w } from '../layout/units';
import { type BarAction, backAction, CoverBarButton } from './CoverBarButton';
import styles from './CoverPage.module.css';
import { usePullToOpen } from './usePullToOpen';

// The following lengths are in units of 1/375 of the screen width.
/** The top bar becomes opaque while the user scrolls by this distance, or by less if the header is short. */
const BAR_FADE_DISTANCE = 140;
/** The rounded top edge of the content covers this much of the header. */
const HEAD_OVERLAP = 14;
/** A header shorter than this has little text, so the cover picture behind it is darkened less. */
const LOW_HEAD_HEIGHT = 150;

/** Once the bar is this opaque, its buttons and title use the page's colors. */
const SOLID_BAR_OPACITY = 0.8;

/** The observable state of the cover, which is the picture behind the top of the page. */
interface CoverState {
  /** The cover picture fades into this color at the bottom of the header. */
  readonly tint: string;
  /** Whether the whole picture is shown instead of the page's content. */
  readonly isOpen: boolean;
  setOpen(isOpen: boolean): void;
}

interface BarContent {
  /** Shown while the bar is opaque. */
  title: ReactNode;
  /** The default is a back button. */
  start?: BarAction;
  end?: BarAction;
}

interface CoverPageProps {
  cover: CoverState;
  picture: ReactNode;
  /** Shown at the bottom of the page while the cover is open. */
  panel: ReactNode;
  bar: BarContent;
  /** Shown on top of the cover picture. A tap outside its buttons opens the cover. */
  head: ReactNode;
  /** In units of 1/375 of the screen width, measured from the bottom of the top bar. */
  headHeight: number;
  children: ReactNode;
  /** The scrolling element, for virtualized lists. */
  ref?: RefObject<HTMLDivElement | null>;
  testId?: string;
}

/**
 * A page with a cover picture. A tap on the cover or pulling the page down shows the whole picture.
 *
 * The page has three layers: the cover at the back, the scrolling foreground, which consists of the
 * transparent header and the content, and the bar on top. When the cover opens, the foreground slides away.
 */
export const CoverPage = observer(function CoverPage(props: CoverPageProps) {
  const { cover, picture, panel, bar, head, headHeight, children } = props;
  const page = useRef<HTMLDivElement>(null);
  const ownRef = useRef<HTMLDivElement>(null);
  const scroller = props.ref ?? ownRef;
  const content = useRef<HTMLDivElement>(null);
  const { isSolid, updateBar } = useBarOpacity(page, headHeight);
  useStatusBarTone(isSolid && !cover.isOpen ? 'theme' : 'light');
  useBackHandler(cover.isOpen ? () => cover.setOpen(false) : undefined);
  usePullToOpen(scroller, content, () => cover.setOpen(true));

  const openUnlessHandled = ({ target }: MouseEvent) => {
    const isHandled = (target as Element).closest('button, [data-handles-taps]') !== null;
    if (!isHandled) cover.setOpen(true);
  };
  return (
    <div
      ref={page}
      className={styles.page}
      style={{ '--cover-tint': cover.tint, '--head-overlap': w(HEAD_OVERLAP) } as CSSProperties}
      data-open={cover.isOpen}
      data-low-head={headHeight < LOW_HEAD_HEIGHT}
      data-testid={props.testId}
    >
      <button
        type="button"
        className={styles.cover}
        aria-label={t('profileBackground')}
        onClick={() => cover.setOpen(!cover.isOpen)}
      >
        {picture}
      </button>
      {cover.isOpen && <div className={styles.panel}>{panel}</div>}

      <div className={styles.foreground} inert={cover.isOpen}>
        <div ref={scroller} className={styles.scroller} data-scroller onScroll={updateBar}>
          <div ref={content} className={styles.content}>
            {/* biome-ignore lint/a11y: keyboards and screen readers use the cover, which is a button */}
            <header className={styles.head} style={{ height: w(headHeight) }} onClick={openUnlessHandled}>
              {head}
            </header>
            <main className={styles.sheet}>{children}</main>
          </div>
        </div>
      </div>

      <CoverBar {...bar} cover={cover} isSolid={isSolid} />
    </div>
  );
});

/** Makes the bar opaque while the user scrolls down. */
function useBarOpacity(page: RefObject<HTMLElement | null>, headHeight: number) {
  const [isSolid, setSolid] = useState(false);
  const fadeDistance = Math.min(BAR_FADE_DISTANCE, headHeight - HEAD_OVERLAP);
  const updateBar = ({ currentTarget }: UIEvent<HTMLElement>) => {
    const scrolledDistance = currentTarget.scrollTop / pixelsPerUnit(currentTarget);
    const opacity = Math.min(scrolledDistance / fadeDistance, 1);
    page.current!.style.setProperty('--bar-opacity', opacity.toFixed(3));
    setSolid(opacity > SOLID_BAR_OPACITY);
  };
  return { isSolid, updateBar };
}

interface CoverBarProps extends BarContent {
  cover: CoverState;
  isSolid: boolean;
}

const CoverBar = observer(function CoverBar(props: CoverBarProps) {
  const { title, start = backAction(), end, cover, isSolid } = props;
  return (
    // While the cover is open, the bar is invisible and inert, so that taps reach the cover and close it.
    <div className={styles.bar} data-solid={isSolid} inert={cover.isOpen}>
      <CoverBarButton {...start} isSolid={isSolid} />
      {isSolid && <div className={styles.title}>{title}</div>}
      {end && <CoverBarButton {...end} isSolid={isSolid} />}
    </div>
  );
});
