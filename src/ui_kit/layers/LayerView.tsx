import { observer } from 'mobx-react-lite';
import { type AnimationEvent, type ComponentType, useLayoutEffect, useRef } from 'react';
import type { Layer } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import { LayerContext } from '@/app/navigation/useLayer';
import { restartDoubleTapTime } from '../gestures/doubleTaps';
import styles from './LayerStack.module.css';
import { PageBoundary } from './PageBoundary';
import { useRestoredFocus } from './useRestoredFocus';

interface LayerViewProps {
  layer: Layer;
  view: ComponentType<Record<string, unknown>>;
  isTopmost: boolean;
  isBelowPage: boolean;
  isBelowModal: boolean;
}

/** A page, sheet, dialog or viewer with its animations. */
export const LayerView = observer(function LayerView(props: LayerViewProps) {
  const { layer, view: View, isTopmost, isBelowPage, isBelowModal } = props;
  const box = useRef<HTMLDivElement>(null);
  const motion = useMotion(layer, isBelowPage);
  useRestoredFocus(box, isTopmost);
  useLayoutEffect(() => {
    layer.onMounted();
    if (!layer.animated) layer.settle();
    // A screen reader announces a sheet or a dialog by its title.
    const title = box.current!.querySelector('h2')?.textContent;
    if (layer.kind !== 'page') box.current!.ariaLabel = title ?? null;
  }, [layer]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: must run when the layer opens and when it closes
  useLayoutEffect(restartDoubleTapTime, [layer.isClosed]);

  const onAnimationEnd = ({ target }: AnimationEvent) => {
    if (target !== box.current) return;
    if (layer.isClosed) navigator.removeLayer(layer);
    else layer.settle();
  };
  const isPageSlidingIn = layer.kind === 'page' && !layer.isSettled && !layer.isClosed;
  return (
    <LayerContext value={layer}>
      {/* Blocks taps on the page below. Making that page `inert` would be slower. */}
      {isPageSlidingIn && <div className={styles.shield} />}
      <div
        ref={box}
        className={`${styles.layer} ${styles[layer.kind]}`}
        data-motion={motion}
        data-route={layer.name}
        {...(layer.kind !== 'page' && { role: 'dialog', 'aria-modal': true })}
        tabIndex={-1}
        inert={isBelowModal || layer.isClosed}
        onAnimationEnd={onAnimationEnd}
      >
        {(layer.kind === 'sheet' || layer.kind === 'dialog') && (
          <Barrier layer={layer} isOpening={motion === 'enter' && !layer.isSettled} />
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

type Motion = 'enter' | 'leave' | 'cover' | 'uncover';

/** Returns the latest animation of the layer, or undefined if the layer appeared without an animation. */
function useMotion(layer: Layer, isBelowPage: boolean): Motion | undefined {
  const wasBelowPage = useRef(false);
  wasBelowPage.current ||= isBelowPage;
  // A replaced page slides away below the new one. Sheets and dialogs have their own closing animation.
  const isReplaced = layer.kind === 'page' && isBelowPage;
  if (layer.isClosed && !isReplaced) return 'leave';
  if (isBelowPage) return 'cover';
  if (wasBelowPage.current) return 'uncover';
  return layer.animated ? 'enter' : undefined;
}

/**
 * Dims the layers below a sheet or dialog. A tap on the barrier closes the sheet or dialog. Screen readers
 * skip the barrier, because their users can use the buttons or go back.
 */
function Barrier({ layer, isOpening }: { layer: Layer; isOpening: boolean }) {
  const onClick = () => {
    // While the layer is still opening, a tap is probably the second half of a double tap that opened it.
    if (layer.barrierDismissible && !isOpening) navigator.close(layer);
  };
  return <div className={styles.barrier} onClick={onClick} aria-hidden />;
}
