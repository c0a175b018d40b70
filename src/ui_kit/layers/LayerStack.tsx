import { observer } from 'mobx-react-lite';
import { Activity, useEffect, useLayoutEffect, useRef } from 'react';
import type { Layer } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import { LayerContext } from '@/app/navigation/useLayer';
import { overlayBackHandler } from '@/device/backButton';
import { LoadingLogo } from '../feedback/LoadingLogo';
import { extendDoubleTap, guardDoubleTaps } from '../gestures/doubleTaps';
import { keepAim } from '../gestures/keepAim';
import { ignoreHiddenScrolls } from './ignoreHiddenScrolls';
import styles from './LayerStack.module.css';
import { PageBoundary } from './PageBoundary';

/** Draws the stack. What lies under a settled page keeps its state but does nothing. */
export const LayerStack = observer(function LayerStack() {
  const { layers } = navigator;
  useEffect(guardDoubleTaps, []);
  useEffect(keepAim, []);
  useEffect(ignoreHiddenScrolls, []);
  useEffect(followEscape, []);
  return layers.map((layer, index) => {
    const above = layers.slice(index + 1);
    const pageAbove = above.find((other) => other.kind === 'page' && other.view && !other.isClosed);
    return (
      <Activity key={layer.id} mode={pageAbove?.isSettled && !layer.isClosed ? 'hidden' : 'visible'}>
        <LayerView
          layer={layer}
          covered={pageAbove !== undefined}
          blocked={above.some(({ isClosed, kind }) => !isClosed && (kind === 'sheet' || kind === 'dialog'))}
          uppermost={above.every(({ isClosed }) => isClosed)}
        />
      </Activity>
    );
  });
});

function followEscape() {
  const press = ({ key, isComposing }: KeyboardEvent) => {
    if (key === 'Escape' && !isComposing) (overlayBackHandler() ?? navigator.escape)();
  };
  document.addEventListener('keydown', press);
  return () => document.removeEventListener('keydown', press);
}

interface LayerViewProps {
  layer: Layer;
  covered: boolean;
  blocked: boolean;
  uppermost: boolean;
}

const TEXT_FIELD = 'input, textarea, [contenteditable], iframe';

const LayerView = observer(function LayerView(props: LayerViewProps) {
  const { layer, covered, blocked, uppermost } = props;
  const box = useRef<HTMLDivElement>(null);
  /** What had the focus last: whoever goes by keys or by ear goes on from there when he is back. */
  const place = useRef<Element>(null);
  /** Whoever tapped there and then wrote elsewhere would find a ring around it. */
  const hadRing = useRef(false);
  const wasCovered = useRef(false);
  const View = layer.view;
  const drawn = View !== undefined;

  useLayoutEffect(() => {
    if (!drawn) return;
    layer.onMounted();
    // A screen reader announces a sheet or a dialog by its title.
    if (layer.kind !== 'page') box.current!.ariaLabel = box.current!.querySelector('h2')?.textContent ?? null;
    if (!layer.animated) layer.settle();
  }, [drawn, layer]);
  useLayoutEffect(() => {
    if (drawn || layer.isClosed) extendDoubleTap();
  }, [drawn, layer.isClosed]);
  useLayoutEffect(() => {
    if (!uppermost) return;
    return () => {
      place.current = document.activeElement;
      hadRing.current = document.activeElement?.matches(':focus-visible') ?? false;
    };
  }, [uppermost]);
  useEffect(() => {
    if (!uppermost || !drawn) return;
    // What was there may be gone, and a text field would call the phone's keyboard, if it hasn't already.
    for (const next of [place.current, box.current] as (HTMLElement | null)[]) {
      if (box.current?.contains(document.activeElement)) return;
      if (box.current?.contains(next) && !next?.matches(TEXT_FIELD))
        next?.focus({ preventScroll: true, focusVisible: hadRing.current });
    }
  }, [uppermost, drawn]);

  if (!View)
    return (
      <div className={`${styles.shield} ${styles.coming}`}>
        <LoadingLogo size={50} />
      </div>
    );
  // A page that makes way for another one goes with it; a sheet that opens a page leaves by itself.
  const leaves = layer.isClosed && (layer.kind !== 'page' || !covered);
  const motion = leaves ? 'leave' : covered ? 'cover' : wasCovered.current ? 'uncover' : 'enter';
  wasCovered.current ||= covered;
  return (
    <LayerContext value={layer}>
      {/* The page below is out of reach from the tap on. Marking it so would cost more than drawing a new page. */}
      {layer.kind === 'page' && !layer.isSettled && !layer.isClosed && <div className={styles.shield} />}
      <div
        ref={box}
        className={`${styles.layer} ${styles[layer.kind]}`}
        data-motion={layer.animated || motion !== 'enter' ? motion : undefined}
        data-route={layer.name}
        {...(layer.kind !== 'page' && { role: 'dialog', 'aria-modal': true })}
        tabIndex={-1}
        inert={blocked || layer.isClosed}
        onAnimationEnd={(event) => {
          if (event.target !== box.current) return;
          if (layer.isClosed) navigator.removeLayer(layer);
          else layer.settle();
        }}
      >
        {(layer.kind === 'sheet' || layer.kind === 'dialog') && (
          // The barrier is for pointers; the keyboard and screen readers have the back button and the sheet's own.
          <div
            className={styles.barrier}
            // Whoever taps while it still rises has tapped again for it to come.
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
