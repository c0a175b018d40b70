import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { useStatusBarTone } from '../layout/statusBarTone';
import { moveDrawer } from './moveDrawer';
import styles from './SlidingPanel.module.css';
import type { SlidingPanelState } from './SlidingPanelState';

interface SlidingPanelProps {
  state: SlidingPanelState;
  drawer: ReactNode;
  children: ReactNode;
}

/** The main content with a drawer at its left, which pushes it aside until only a strip of it is left. */
export const SlidingPanel = observer(function SlidingPanel({ state, drawer, children }: SlidingPanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  useBackHandler(state.shown ? () => state.hidePanel() : undefined);
  useStatusBarTone(state.shown ? 'theme' : undefined);
  useEffect(() => moveDrawer(panel.current!, state), [state]);
  return (
    <div ref={panel} className={styles.panel} data-shown={state.shown}>
      <div className={styles.main}>
        <div className={styles.content} inert={state.shown}>
          {children}
        </div>
        <button
          type="button"
          className={styles.scrim}
          aria-label={t('back')}
          inert={!state.shown}
          onClick={() => state.hidePanel()}
        />
      </div>
      <nav className={styles.drawer} inert={!state.shown}>
        {drawer}
      </nav>
    </div>
  );
});
