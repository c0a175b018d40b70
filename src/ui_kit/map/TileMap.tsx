import { createContext, type ReactNode, use, useLayoutEffect, useRef, useState } from 'react';
import type { Position } from '@/device/positioning';
import type { MapCamera } from './MapCamera';
import { type GestureEvents, MapGestures } from './MapGestures';
import { MarkerLayer } from './MarkerLayer';
import { toWorld } from './mercator';
import type { LoadTile } from './TileLayer';
import { TileLayers } from './TileLayers';
import styles from './TileMap.module.css';

const MarkerLayerContext = createContext<MarkerLayer | undefined>(undefined);

interface TileMapProps extends GestureEvents {
  camera: MapCamera;
  /** If this function changes, for example for the dark theme, the map reloads all tiles. */
  loadTile: LoadTile;
  className?: string;
  /** Called when all tiles in view are shown. */
  onComplete?(): void;
  /** The markers. Later markers cover earlier ones. */
  children?: ReactNode;
}

/** A map with markers. When the camera moves, the layers update their elements directly, without React. */
export function TileMap({ camera, loadTile, className = '', children, ...events }: TileMapProps) {
  const map = useRef<HTMLDivElement>(null);
  const tiles = useRef<HTMLDivElement>(null);
  const markers = useRef<HTMLDivElement>(null);
  // The tile layers and gestures outlive a render, so they find the current handlers in this ref.
  const latestEvents = useRef(events);
  useLayoutEffect(() => {
    latestEvents.current = events;
  });
  const [tileLayers] = useState(() => new TileLayers(camera, () => latestEvents.current.onComplete?.()));
  const [markerLayer] = useState(() => new MarkerLayer(camera));

  useLayoutEffect(() => trackSize(map.current!, camera), [camera]);
  useLayoutEffect(() => {
    tileLayers.show(loadTile, tiles.current!);
    return drawOnMove(camera, () => {
      tileLayers.draw();
      markerLayer.draw(markers.current!);
    });
  }, [camera, loadTile, tileLayers, markerLayer]);

  useLayoutEffect(() => {
    const gestures = new MapGestures(map.current!, camera, {
      onGestureChange: (isActive) => latestEvents.current.onGestureChange?.(isActive),
      onMoveEnd: () => latestEvents.current.onMoveEnd?.(),
      onTap: () => latestEvents.current.onTap?.(),
    });
    return () => gestures.dispose();
  }, [camera]);

  return (
    <div ref={map} className={`${styles.map} ${className}`} data-testid="map">
      <div ref={tiles} className={styles.tiles} />
      <div ref={markers} className={styles.markers}>
        <MarkerLayerContext value={markerLayer}>{children}</MarkerLayerContext>
      </div>
    </div>
  );
}

/** Reports the map's size to the camera. Returns a disposer. */
function trackSize(map: HTMLElement, camera: MapCamera): () => void {
  const measure = () => {
    const isHidden = map.clientWidth === 0;
    if (!isHidden) camera.resize(map.clientWidth, map.clientHeight);
  };
  measure();
  const resizeObserver = new ResizeObserver(measure);
  resizeObserver.observe(map);
  return () => resizeObserver.disconnect();
}

/** Calls `draw` now and whenever the camera has moved, but at most once per frame. Returns a disposer. */
function drawOnMove(camera: MapCamera, draw: () => void): () => void {
  let scheduledFrame: number | undefined;
  const drawScheduled = () => {
    scheduledFrame = undefined;
    draw();
  };
  const unsubscribe = camera.subscribe(() => {
    scheduledFrame ??= requestAnimationFrame(drawScheduled);
  });
  draw();
  return () => {
    unsubscribe();
    if (scheduledFrame !== undefined) cancelAnimationFrame(scheduledFrame);
  };
}

/** Shows its children centered on a position of the map. */
export function MapMarker({ latitude, longitude, children }: Position & { children: ReactNode }) {
  const layer = use(MarkerLayerContext)!;
  const marker = useRef<HTMLDivElement>(null);
  useLayoutEffect(
    () => layer.add(marker.current!, toWorld({ latitude, longitude })),
    [layer, latitude, longitude],
  );
  return (
    <div ref={marker} className={styles.marker}>
      {children}
    </div>
  );
}
