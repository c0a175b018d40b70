import { autorun } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ComponentType, useEffect, useLayoutEffect, useRef } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useBackHandler, useClose, usePageController } from '@/app/navigation/useLayer';
import { useStatusBarTone } from '../layout/statusBarTone';
import { moveViewer } from './moveViewer';
import styles from './openViewer.module.css';
import { PhotoSlide } from './PhotoSlide';
import { VideoSlide } from './VideoSlide';
import { Viewer, type ViewerItem } from './Viewer';

interface ViewerOptions<Item extends ViewerItem> {
  items: readonly Item[];
  start?: number;
  /** Where an item is seen on the page beneath: it grows out of there and goes back. */
  thumbnailOf?: (index: number) => Element | null | undefined;
  /** It was taken back meanwhile: whoever looks at it doesn't any more. */
  isDeleted?: (item: Item) => boolean;
  /** What lies over the pictures; it fades while one is dragged. */
  controls?: ComponentType<{ viewer: Viewer<Item> }>;
  /** A tap on a picture closes the viewer. */
  tapCloses?: boolean;
  onLongPress?: (viewer: Viewer<Item>) => void;
}

/**
 * Shows pictures and videos over everything else: a swipe turns to the next, two fingers or a double tap enlarge,
 * and a drag up or down puts them away. Ends when the viewer is closed.
 */
export async function openViewer<Item extends ViewerItem>(options: ViewerOptions<Item>): Promise<void> {
  if (options.items.length === 0) return;
  await navigator.openLayer({
    kind: 'viewer',
    view: MediaViewer as unknown as ComponentType<Record<string, unknown>>,
    props: { options },
    animated: false,
  });
}

const MediaViewer = observer(function MediaViewer({ options }: { options: ViewerOptions<ViewerItem> }) {
  const { items, start = 0, thumbnailOf, isDeleted = () => false, tapCloses = false, onLongPress } = options;
  const { controls: Controls } = options;
  const close = useClose();
  const viewer = usePageController(() => new Viewer(items, start, close));
  const box = useRef<HTMLDivElement>(null);
  useStatusBarTone('light');
  useBackHandler(viewer.close);
  useLayoutEffect(() => moveViewer(box.current!, viewer, thumbnailOf), [viewer, thumbnailOf]);
  useEffect(() => followKeys(viewer), [viewer]);
  useEffect(() => autorun(() => isDeleted(viewer.item) && void viewer.close()), [viewer, isDeleted]);
  return (
    <div ref={box} className={styles.viewer} data-testid="viewer">
      <div className={styles.ground} data-part="ground" />
      <div className={styles.track} data-part="track">
        {items.map((item, index) => {
          const away = Math.abs(index - viewer.index);
          if (away > 1 || isDeleted(item)) return null;
          const isShown = away === 0;
          return (
            <div
              // biome-ignore lint/suspicious/noArrayIndexKey: a post may show the same photo twice
              key={index}
              className={styles.slide}
              style={{ insetInlineStart: `calc(${index} * (100% + var(--gap)))` }}
              data-shown={isShown}
              inert={!isShown}
            >
              {item.isVideo ? (
                <VideoSlide viewer={viewer} item={item} isShown={isShown && !viewer.isLeaving} />
              ) : (
                <PhotoSlide
                  item={item}
                  isShown={isShown}
                  onTap={tapCloses ? viewer.close : undefined}
                  onHold={onLongPress && (() => onLongPress(viewer))}
                />
              )}
            </div>
          );
        })}
      </div>
      {Controls && (
        <div className={styles.bars} data-part="bars">
          <Controls viewer={viewer} />
        </div>
      )}
    </div>
  );
});

function followKeys(viewer: Viewer): () => void {
  const listening = new AbortController();
  document.addEventListener(
    'keydown',
    ({ key }) => {
      if (key === 'ArrowRight') viewer.motion?.turn(1);
      if (key === 'ArrowLeft') viewer.motion?.turn(-1);
    },
    { signal: listening.signal },
  );
  return () => listening.abort();
}
