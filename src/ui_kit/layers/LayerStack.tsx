import { observer } from 'mobx-react-lite';
import { Activity, useEffect } from 'react';
import type { Layer } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import { overlayBackHandler } from '@/device/backButton';
import { LoadingLogo } from '../feedback/LoadingLogo';
import { suppressAccidentalClicks } from '../gestures/doubleTaps';
import { keepTapTarget } from '../gestures/keepTapTarget';
import styles from './LayerStack.module.css';
import { LayerView } from './LayerView';
import { moveFocusOnArrowKeys } from './moveFocusOnArrowKeys';
import { suppressHiddenScrollEvents } from './suppressHiddenScrollEvents';

/** Renders all open pages, sheets and dialogs. Completely covered pages are hidden, but keep their state. */
export const LayerStack = observer(function LayerStack() {
  const { layers } = navigator;
  useEffect(suppressAccidentalClicks, []);
  useEffect(keepTapTarget, []);
  useEffect(suppressHiddenScrollEvents, []);
  useEffect(goBackOnEscape, []);
  useEffect(moveFocusOnArrowKeys, []);
  return layers.map((layer, index) => {
    const openLayersAbove = layers.slice(index + 1).filter(({ isClosed }) => !isClosed);
    const pageAbove = openLayersAbove.find(({ kind, view }) => kind === 'page' && view);
    const isHidden = pageAbove?.isSettled && !layer.isClosed;
    return (
      <Activity key={layer.id} mode={isHidden ? 'hidden' : 'visible'}>
        {layer.view ? (
          <LayerView
            layer={layer}
            view={layer.view}
            isTopmost={openLayersAbove.length === 0}
            isBelowPage={pageAbove !== undefined}
            isBelowModal={openLayersAbove.some(isModal)}
          />
        ) : (
          <LoadingLayer />
        )}
      </Activity>
    );
  });
});

/**
 * The page behind a sheet, dialog or viewer stays rendered, so it must be inert. Otherwise, the Tab key would
 * reach the page's buttons.
 */
const isModal = ({ kind }: Layer) => kind !== 'page';

/** Shown while the code of a page is downloaded. */
const LoadingLayer = () => (
  <div className={`${styles.shield} ${styles.loading}`}>
    <LoadingLogo size={50} />
  </div>
);

function goBackOnEscape() {
  const onKeyDown = ({ key, isComposing }: KeyboardEvent) => {
    if (key !== 'Escape' || isComposing) return;
    const goBack = overlayBackHandler() ?? navigator.escape;
    goBack();
  };
  document.addEventListener('keydown', onKeyDown);
  return () => document.removeEventListener('keydown', onKeyDown);
}
