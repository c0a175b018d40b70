import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  type UIEvent,
  useRef,
  useState,
} from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { useStatusBarTone } from '../layout/statusBarTone';
import { pixelsPerUnit, w } from '../layout/units';
import { type BarAction, backIcons, CoverBarButton, moreIcons } from './CoverBarButton';
import styles from './CoverPage.module.css';
import { usePullToOpen } from './usePullToOpen';

/**
 * In design units. The bar is opaque once the page has scrolled this far, or past the head if that is lower.
 */
const BAR_FADE_DISTANCE = 140;
/** In design units. The rounded top of the content covers this much of the head. */
const HEAD_OVERLAP = 14;
/** In design units. A head lower than this has little text, so the cover behind it is darkened less. */
const LOW_HEAD_HEIGHT = 150;
/** Once the bar is this opaque, its buttons and title use the page's colours. */
const SOLID_BAR_OPACITY = 0.8;

interface CoverPageProps {
  /** The picture behind the top of the page. */
  cover: ReactNode;
  /** The colour into which the cover fades at the bottom of the head. */
  tint: string;
  /** Shown on the cover. A tap between its elements opens the cover. */
  head: ReactNode;
  /** In design units, measured from the bottom of the bar. */
  headHeight: number;
  /** Shown in the bar while the bar is opaque. */
  title?: ReactNode;
  /** Replaces the back button. */
  start?: BarAction;
  /** Adds a button with three dots. */
  onMore?: () => void;
  /** Replaces the button with three dots. */
  end?: BarAction;
  /** Whether the page's content is hidden, so that the user sees the whole cover. */
  isCoverOpen: boolean;
  onCoverOpenChange: (isOpen: boolean) => void;
  /** Shown at the bottom of the page while the cover is open. */
  panel: ReactNode;
  children: ReactNode;
  /** The scrolling element, for virtualized lists. */
  ref?: RefObject<HTMLDivElement | null>;
  testId?: string;
}

/** A page with a cover picture. A tap on the cover or pulling the page down shows the whole picture. */
export function CoverPage(props: CoverPageProps) {
  const { cover, tint, head, headHeight, panel, children, isCoverOpen, onCoverOpenChange } = props;
  const page = useRef<HTMLDivElement>(null);
  const ownRef = useRef<HTMLDivElement>(null);
  const scroller = props.ref ?? ownRef;
  const content = useRef<HTMLDivElement>(null);
  const { isSolid, updateBar } = useBarOpacity(page, headHeight);
  useStatusBarTone(isSolid && !isCoverOpen ? 'theme' : 'light');
  useBackHandler(isCoverOpen ? () => onCoverOpenChange(false) : undefined);
  usePullToOpen(scroller, content, () => onCoverOpenChange(true));

  const openUnlessHandled = ({ target }: MouseEvent) => {
    const isHandled = (target as Element).closest('button, [data-handles-taps]') !== null;
    if (!isHandled) onCoverOpenChange(true);
  };
  return (
    <div
      ref={page}
      className={styles.page}
      data-open={isCoverOpen}
      data-low-head={headHeight < LOW_HEAD_HEIGHT}
      data-testid={props.testId}
    >
      <button
        type="button"
        className={styles.cover}
        aria-label={t('profileBackground')}
        onClick={() => onCoverOpenChange(!isCoverOpen)}
      >
        {cover}
      </button>
      {isCoverOpen && <div className={styles.panel}>{panel}</div>}
      <div className={styles.layer} inert={isCoverOpen}>
        <div ref={scroller} className={styles.scroller} data-scroller onScroll={updateBar}>
          <div
            ref={content}
            className={styles.content}
            style={{ '--overlap': w(HEAD_OVERLAP) } as CSSProperties}
          >
            {/* biome-ignore lint/a11y: keyboards and screen readers use the cover, which is a button */}
            <header
              className={styles.head}
              style={{ height: w(headHeight), '--tint': tint } as CSSProperties}
              onClick={openUnlessHandled}
            >
              {head}
            </header>
            <main className={styles.sheet}>{children}</main>
          </div>
        </div>
      </div>
      <CoverBar {...props} isSolid={isSolid} />
    </div>
  );
}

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

function CoverBar(props: CoverPageProps & { isSolid: boolean }) {
  const { title, onMore, isSolid, isCoverOpen, onCoverOpenChange } = props;
  const back = { label: t('back'), ...backIcons, onClick: () => navigator.back() };
  const more = onMore && { label: t('more'), ...moreIcons, onClick: onMore };
  const { start = back, end = more } = props;
  const renderButton = (action: BarAction) => {
    // While the cover is open, the buttons are invisible, and a tap on them only closes the cover.
    const onClick = isCoverOpen ? () => onCoverOpenChange(false) : action.onClick;
    return <CoverBarButton {...action} isSolid={isSolid} onClick={onClick} />;
  };
  return (
    <div className={styles.bar} data-solid={isSolid}>
      {renderButton(start)}
      {isSolid && <div className={styles.title}>{title}</div>}
      {end && renderButton(end)}
    </div>
  );
}
