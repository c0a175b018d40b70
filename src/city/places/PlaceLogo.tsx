import { AppImage } from '@/ui_kit/images/AppImage';

/** Place logos have softer corners the larger they are. */
const CORNER = 0.4;

export const PlaceLogo = ({ url, size }: { url: string; size: number }) => (
  <AppImage source="network" path={url} width={size} radius={size * CORNER} />
);
