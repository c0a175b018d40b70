import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import styles from './SlidingPanel.module.css';
import type { SlidingPanelState } from './SlidingPanelState';

export interface SlidingPanelProps {
  state: SlidingPanelState;
  drawer: ReactNode;
  children: ReactNode;
}

/** The main content with a drawer at its left that pushes it aside. */
export const SlidingPanel = observer(function SlidingPanel({ state, drawer, children }: SlidingPanelProps) {
  useBackHandler(state.shown ? () => state.hidePanel() : undefined);
  return (
    <div className={styles.panel} data-shown={state.shown}>
      <div className={styles.drawer} inert={!state.shown}>
        {drawer}
      </div>
      <div className={styles.main}>
        <div className={styles.content} inert={state.shown}>
          {children}
        </div>
        <button
          type="button"
          className={styles.scrim}
          aria-label="Close"
          tabIndex={state.shown ? 0 : -1}
          onClick={() => state.hidePanel()}
        />
      </div>
    </div>
  );
});
