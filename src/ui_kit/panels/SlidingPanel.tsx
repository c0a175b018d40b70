/*
 * Lays out the main content and a drawer, with one `SlidingPanelState` deciding which of them can
 * be used. The back handler, the scrim button and the drag listener all work on that state. Its
 * `isOpen` then comes back through the observer as `data-open` and the `inert` flags.
 */
import { observer } from 'mobx-react-lite';
import { type CSSProperties, type ReactNode, useEffect, useRef } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { useStatusBarTone } from '../layout/statusBarTone';
import { w } from '../layout/units';
import { addDrawerDrag } from './addDrawerDrag';
import styles from './SlidingPanel.module.css';
import { CONTENT_SHIFT, DRAWER_WIDTH, type SlidingPanelState } from './SlidingPanelState';

interface SlidingPanelProps {
  state: SlidingPanelState;
  drawer: ReactNode;
  children: ReactNode;
}

/** The main content and a drawer. When the drawer opens, it pushes the content to the right. */
export const SlidingPanel = observer(function SlidingPanel({ state, drawer, children }: SlidingPanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  const main = useRef<HTMLDivElement>(null);
  const scrim = useRef<HTMLButtonElement>(null);
  const drawerBox = useRef<HTMLElement>(null);
  // Registered only while the drawer is open; when it is closed, `undefined` is passed instead of
  // a handler.
  useBackHandler(state.isOpen ? () => state.hidePanel() : undefined);
  useStatusBarTone(state.isOpen ? 'theme' : undefined);
  // Refs are filled before effects run, so the `!` assertions hold. The disposer from
  // `addDrawerDrag` runs on unmount or when `state` is replaced.
  useEffect(() => {
    const elements = {
      panel: panel.current!,
      main: main.current!,
      scrim: scrim.current!,
      drawer: drawerBox.current!,
    };
    return addDrawerDrag(elements, state);
  }, [state]);
  // `inert` keeps focus and clicks on one side: the content while closed, the scrim and drawer
  // while open.
  return (
    <div
      ref={panel}
      className={styles.panel}
      style={{ '--drawer-width': w(DRAWER_WIDTH), '--content-shift': w(CONTENT_SHIFT) } as CSSProperties}
      data-open={state.isOpen}
    >
      <div ref={main} className={styles.main}>
        <div className={styles.content} inert={state.isOpen}>
          {children}
        </div>
        <button
          ref={scrim}
          type="button"
          className={styles.scrim}
          aria-label={t('back')}
          inert={!state.isOpen}
          onClick={() => state.hidePanel()}
        />
      </div>
      <nav ref={drawerBox} className={styles.drawer} inert={!state.isOpen}>
        {drawer}
      </nav>
    </div>
  );
});
