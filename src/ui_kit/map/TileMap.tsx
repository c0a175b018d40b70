import { createContext, type ReactNode, use, useLayoutEffect, useRef, useState } from 'react';
import type { Position } from '@/device/positioning';
import { addMapGestures, type GestureEvents } from './addMapGestures';
import type { MapCamera } from './MapCamera';
import { MarkerLayer } from './MarkerLayer';
import { toWorld } from './mercator';
import type { LoadTile } from './TileLayer';
import { TileLayers } from './TileLayers';
import styles from './TileMap.module.css';

const Markers = createContext<MarkerLayer | undefined>(undefined);

interface TileMapProps extends GestureEvents {
  camera: MapCamera;
  /** Another function, such as the dark theme's, draws all tiles anew. */
  loadTile: LoadTile;
  className?: string;
  /** All tiles in view show. */
  onComplete?(): void;
  /** Markers, known by their keys; later ones lie over earlier ones. */
  children?: ReactNode;
}

/** A map of tiles with markers. React draws it once; whatever moves follows the camera. */
export function TileMap({ camera, loadTile, className = '', children, ...events }: TileMapProps) {
  const map = useRef<HTMLDivElement>(null);
  const tiles = useRef<HTMLDivElement>(null);
  const markers = useRef<HTMLDivElement>(null);
  const tell = useRef(events);
  useLayoutEffect(() => {
    tell.current = events;
  });
  const [ground] = useState(() => new TileLayers(camera, () => tell.current.onComplete?.()));
  const [markerLayer] = useState(() => new MarkerLayer(camera));

  useLayoutEffect(() => {
    const draw = () => {
      cancelAnimationFrame(frame);
      frame = 0;
      ground.draw();
      markerLayer.draw(markers.current!);
    };
    // However often the camera moves, the map is drawn once a frame.
    let frame = 0;
    const stopFollowing = camera.subscribe(() => {
      frame ||= requestAnimationFrame(draw);
    });
    ground.show(loadTile, tiles.current!);
    const measure = () => {
      const { clientWidth, clientHeight } = map.current!;
      if (clientWidth > 0) camera.resize(clientWidth, clientHeight);
    };
    const sizes = new ResizeObserver(measure);
    sizes.observe(map.current!);
    measure();
    draw();
    return () => {
      stopFollowing();
      sizes.disconnect();
      cancelAnimationFrame(frame);
    };
  }, [camera, loadTile, ground, markerLayer]);

  useLayoutEffect(
    () =>
      addMapGestures(map.current!, camera, {
        onGestureChange: (isHeld) => tell.current.onGestureChange?.(isHeld),
        onMoveEnd: () => tell.current.onMoveEnd?.(),
        onTap: () => tell.current.onTap?.(),
      }),
    [camera],
  );

  return (
    <div ref={map} className={`${styles.map} ${className}`} data-testid="map">
      <div ref={tiles} className={styles.ground} />
      <div ref={markers} className={styles.markers}>
        <Markers value={markerLayer}>{children}</Markers>
      </div>
    </div>
  );
}

/** Centres its content on a position of the map. */
export function MapMarker({ latitude, longitude, children }: Position & { children: ReactNode }) {
  const layer = use(Markers)!;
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
