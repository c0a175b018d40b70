import { observer } from 'mobx-react-lite';
import { Activity, useEffect, useLayoutEffect, useRef } from 'react';
import type { Layer } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import { LayerContext } from '@/app/navigation/useLayer';
import { overlayBackHandler } from '@/device/backButton';
import { LoadingLogo } from '../feedback/LoadingLogo';
import { restartDoubleTapTime, suppressStrayTaps } from '../gestures/doubleTaps';
import { keepTapTarget } from '../gestures/keepTapTarget';
import styles from './LayerStack.module.css';
import { PageBoundary } from './PageBoundary';
import { suppressHiddenScrollEvents } from './suppressHiddenScrollEvents';
import { useRestoredFocus } from './useRestoredFocus';

/** Renders all open pages, sheets and dialogs. Pages that are completely covered are hidden, but keep their state. */
export const LayerStack = observer(function LayerStack() {
  const { layers } = navigator;
  useEffect(suppressStrayTaps, []);
  useEffect(keepTapTarget, []);
  useEffect(suppressHiddenScrollEvents, []);
  useEffect(goBackOnEscape, []);
  return layers.map((layer, index) => {
    const above = layers.slice(index + 1);
    const pageAbove = above.find((other) => other.kind === 'page' && other.view && !other.isClosed);
    return (
      <Activity key={layer.id} mode={pageAbove?.isSettled && !layer.isClosed ? 'hidden' : 'visible'}>
        <LayerView
          layer={layer}
          isCovered={pageAbove !== undefined}
          isBlocked={above.some(({ isClosed, kind }) => !isClosed && (kind === 'sheet' || kind === 'dialog'))}
          isTopmost={above.every(({ isClosed }) => isClosed)}
        />
      </Activity>
    );
  });
});

function goBackOnEscape() {
  const onKeyDown = ({ key, isComposing }: KeyboardEvent) => {
    if (key === 'Escape' && !isComposing) (overlayBackHandler() ?? navigator.escape)();
  };
  document.addEventListener('keydown', onKeyDown);
  return () => document.removeEventListener('keydown', onKeyDown);
}

interface LayerViewProps {
  layer: Layer;
  /** Another page lies above this layer. */
  isCovered: boolean;
  /** A sheet or dialog above has to be closed first. */
  isBlocked: boolean;
  isTopmost: boolean;
}

const LayerView = observer(function LayerView(props: LayerViewProps) {
  const { layer, isCovered, isBlocked, isTopmost } = props;
  const box = useRef<HTMLDivElement>(null);
  const wasCovered = useRef(false);
  const View = layer.view;
  const isLoaded = View !== undefined;

  useLayoutEffect(() => {
    if (!isLoaded) return;
    layer.onMounted();
    // A screen reader announces a sheet or a dialog by its title.
    if (layer.kind !== 'page') box.current!.ariaLabel = box.current!.querySelector('h2')?.textContent ?? null;
    if (!layer.animated) layer.settle();
  }, [isLoaded, layer]);
  useLayoutEffect(() => {
    if (isLoaded || layer.isClosed) restartDoubleTapTime();
  }, [isLoaded, layer.isClosed]);
  useRestoredFocus(box, isTopmost, isLoaded);

  if (!View)
    return (
      <div className={`${styles.shield} ${styles.loading}`}>
        <LoadingLogo size={50} />
      </div>
    );
  // A page that another page replaces slides away below that page. Sheets and dialogs always have their own exit.
  const isLeaving = layer.isClosed && (layer.kind !== 'page' || !isCovered);
  const motion = isLeaving ? 'leave' : isCovered ? 'cover' : wasCovered.current ? 'uncover' : 'enter';
  wasCovered.current ||= isCovered;
  return (
    <LayerContext value={layer}>
      {/* Blocks taps on the page below while this one slides in. Making that page `inert` would be slower. */}
      {layer.kind === 'page' && !layer.isSettled && !layer.isClosed && <div className={styles.shield} />}
      <div
        ref={box}
        className={`${styles.layer} ${styles[layer.kind]}`}
        data-motion={layer.animated || motion !== 'enter' ? motion : undefined}
        data-route={layer.name}
        {...(layer.kind !== 'page' && { role: 'dialog', 'aria-modal': true })}
        tabIndex={-1}
        inert={isBlocked || layer.isClosed}
        onAnimationEnd={(event) => {
          if (event.target !== box.current) return;
          if (layer.isClosed) navigator.removeLayer(layer);
          else layer.settle();
        }}
      >
        {(layer.kind === 'sheet' || layer.kind === 'dialog') && (
          // Hidden from screen readers, whose users close the layer by its own buttons or by going back.
          <div
            className={styles.barrier}
            // While the layer is still opening, a tap is probably a repetition of the one that opened it.
            onClick={() =>
              layer.barrierDismissible && (layer.isSettled || motion !== 'enter') && navigator.close(layer)
            }
            aria-hidden
          />
        )}
        <div className={styles.content}>
          <PageBoundary>
            <View {...layer.props} />
          </PageBoundary>
        </div>
      </div>
    </LayerContext>
  );
});
