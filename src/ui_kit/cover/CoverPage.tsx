import { type ReactNode, type RefObject, type UIEvent, useRef, useState } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { useStatusBarTone } from '../layout/statusBarTone';
import { pixelsPerUnit, w } from '../layout/units';
import { type BarAction, back, CoverBarButton, more } from './CoverBarButton';
import styles from './CoverPage.module.css';
import { usePullDown } from './usePullDown';

/** In design units: the bar becomes opaque while the page scrolls this far, or until a lower head has left the screen. */
const BAR_FADE_DISTANCE = 140;
/** In design units: the rounded top of the content covers this much of the head. */
const HEAD_OVERLAP = 14;
/** In design units: of a head that is lower, so little text lies on the cover that it can stay bright. */
const LOW = 150;
/** From here on the bar has the page's colours. */
const SOLID = 0.8;

interface CoverPageProps {
  /** The picture at the top of the page, behind everything. */
  cover: ReactNode;
  /** What the cover fades into where the content begins. */
  tint: string;
  /** On the cover; a tap beside its parts shows the whole cover. */
  head: ReactNode;
  /** In design units, from the bar down. */
  headHeight: number;
  /** In the middle of the bar once the head has left. */
  title?: ReactNode;
  /** In place of the way back. */
  start?: BarAction;
  onMore?: () => void;
  /** In place of the dots for more. */
  end?: BarAction;
  /** Whether the cover shows alone. */
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /** At the foot of the cover that shows alone. */
  panel: ReactNode;
  children: ReactNode;
  /** The element that scrolls, for lists that draw only what is in sight. */
  ref?: RefObject<HTMLDivElement | null>;
  testId?: string;
}

/**
 * A page of somebody or something under a cover picture. Pulled down, its content slides away and leaves the cover to
 * be looked at.
 */
export function CoverPage(props: CoverPageProps) {
  const { cover, tint, head, headHeight, title, onMore, isOpen, onOpenChange, panel, children } = props;
  const {
    start = { label: t('back'), ...back, onClick: () => navigator.back() },
    end = onMore && { label: t('more'), ...more, onClick: onMore },
  } = props;
  const page = useRef<HTMLDivElement>(null);
  const own = useRef<HTMLDivElement>(null);
  const scroller = props.ref ?? own;
  const content = useRef<HTMLDivElement>(null);
  const [isSolid, setSolid] = useState(false);
  useStatusBarTone(isSolid && !isOpen ? 'theme' : 'light');
  useBackHandler(isOpen ? () => onOpenChange(false) : undefined);
  usePullDown(scroller, content, () => onOpenChange(true));

  const barFadeDistance = Math.min(BAR_FADE_DISTANCE, headHeight - HEAD_OVERLAP);
  const updateBar = ({ currentTarget }: UIEvent<HTMLElement>) => {
    const share = Math.min(currentTarget.scrollTop / (barFadeDistance * pixelsPerUnit(currentTarget)), 1);
    page.current!.style.setProperty('--scrolled', share.toFixed(3));
    setSolid(share > SOLID);
  };
  /** While the cover shows alone, both only bring the content back. */
  const closing = ({ onClick }: BarAction) => (isOpen ? () => onOpenChange(false) : onClick);
  return (
    <div
      ref={page}
      className={styles.page}
      data-open={isOpen}
      data-low={headHeight < LOW}
      data-testid={props.testId}
    >
      <button
        type="button"
        className={styles.cover}
        aria-label={t('profileBackground')}
        onClick={() => onOpenChange(!isOpen)}
      >
        {cover}
      </button>
      {isOpen && <div className={styles.panel}>{panel}</div>}
      <div className={styles.layer} inert={isOpen}>
        <div ref={scroller} className={styles.scroller} data-scroller onScroll={updateBar}>
          <div ref={content} className={styles.content} style={{ '--overlap': w(HEAD_OVERLAP) } as object}>
            {/* biome-ignore lint/a11y: the cover itself is the button for those who can't tap beside the head's parts */}
            <header
              className={styles.head}
              style={{ height: w(headHeight), '--tint': tint } as object}
              onClick={({ target, currentTarget }) => {
                if (!(target as Element).closest('button, [data-keeps-taps]') && currentTarget)
                  onOpenChange(true);
              }}
            >
              {head}
            </header>
            <main className={styles.sheet}>{children}</main>
          </div>
        </div>
      </div>
      <div className={styles.bar} data-solid={isSolid}>
        <CoverBarButton {...start} isSolid={isSolid} onClick={closing(start)} />
        {isSolid && <div className={styles.title}>{title}</div>}
        {end && <CoverBarButton {...end} isSolid={isSolid} onClick={closing(end)} />}
      </div>
    </div>
  );
}
