import { autorun } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ComponentType, useEffect, useLayoutEffect, useRef } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useBackHandler, useClose, usePageController } from '@/app/navigation/useLayer';
import { useStatusBarTone } from '../layout/statusBarTone';
import styles from './openViewer.module.css';
import { PhotoSlide } from './PhotoSlide';
import { VideoSlide } from './VideoSlide';
import { Viewer, type ViewerItem } from './Viewer';
import { ViewerGestures } from './ViewerGestures';
import { GAP_PX, type ThumbnailOf, ViewerStage } from './ViewerStage';

interface ViewerOptions<Item extends ViewerItem> {
  items: readonly Item[];
  start?: number;
  /**
   * Returns an item's thumbnail on the page behind the viewer. The opening animation starts at the thumbnail.
   */
  thumbnailOf?: ThumbnailOf;
  /**
   * The viewer closes when this function returns true for the current item. The function must read observable
   * state.
   */
  isDeleted?: (item: Item) => boolean;
  /** Buttons and text over the pictures. */
  controls?: ComponentType<{ viewer: Viewer<Item> }>;
  /** Whether a tap on a photo closes the viewer. */
  closesOnTap?: boolean;
  onLongPress?: (viewer: Viewer<Item>) => void;
}

/** Shows photos and videos in full screen. Resolves when the viewer is closed. */
export async function openViewer<Item extends ViewerItem>(options: ViewerOptions<Item>): Promise<void> {
  if (options.items.length === 0) return;
  await navigator.openLayer({
    kind: 'viewer',
    view: () => <MediaViewer {...options} />,
    animated: false,
  });
}

const MediaViewer = observer(function MediaViewer<Item extends ViewerItem>(props: ViewerOptions<Item>) {
  const { items, start = 0, thumbnailOf, isDeleted, controls: Controls } = props;
  const close = useClose();
  const viewer = usePageController(() => new Viewer(items, start, close));
  const box = useRef<HTMLDivElement>(null);
  useStatusBarTone('light');
  useBackHandler(viewer.close);
  useLayoutEffect(() => {
    const stage = new ViewerStage(box.current!, viewer, thumbnailOf);
    const gestures = new ViewerGestures(box.current!, viewer, stage);
    return () => {
      gestures.dispose();
      stage.dispose();
    };
  }, [viewer, thumbnailOf]);
  useEffect(() => {
    const closeIfDeleted = () => {
      if (isDeleted?.(viewer.item)) void viewer.close();
    };
    return autorun(closeIfDeleted);
  }, [viewer, isDeleted]);
  return (
    // `ViewerStage` finds the parts of the viewer by `data-part`.
    <div ref={box} className={styles.viewer} data-testid="viewer">
      <div className={styles.background} data-part="background" />
      <div className={styles.track} data-part="track">
        <Slides viewer={viewer} {...props} />
      </div>
      {Controls && (
        <div className={styles.controls} data-part="controls">
          <Controls viewer={viewer} />
        </div>
      )}
    </div>
  );
});

type SlidesProps<Item extends ViewerItem> = ViewerOptions<Item> & { viewer: Viewer<Item> };

/** Renders only the current slide and its neighbors, because pictures in full size need much memory. */
const Slides = observer(function Slides<Item extends ViewerItem>(props: SlidesProps<Item>) {
  const { viewer, items, isDeleted, closesOnTap = false, onLongPress } = props;
  return items.map((item, index) => {
    const isNearby = Math.abs(index - viewer.index) <= 1;
    if (!isNearby || isDeleted?.(item)) return null;
    const isShown = index === viewer.index;
    return (
      <div
        // biome-ignore lint/suspicious/noArrayIndexKey: a post may show the same photo twice
        key={index}
        className={styles.slide}
        style={{ insetInlineStart: `calc(${index} * (100% + ${GAP_PX}px))` }}
        data-shown={isShown}
        inert={!isShown}
      >
        {item.isVideo ? (
          <VideoSlide viewer={viewer} item={item} isShown={isShown && !viewer.isClosing} />
        ) : (
          <PhotoSlide
            item={item}
            isShown={isShown}
            onTap={closesOnTap ? viewer.close : undefined}
            onLongPress={onLongPress && (() => onLongPress(viewer))}
          />
        )}
      </div>
    );
  });
});
