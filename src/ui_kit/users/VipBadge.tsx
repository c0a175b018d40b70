import { assetUrl, preloadPictures } from '../images/assets';
import { w } from '../layout/units';

interface VipBadgeProps {
  height: number;
  level: number;
  /** Hides the level number. */
  generic?: boolean;
  white?: boolean;
  /** Whether the user is verified. Verified users without VIP get the verified badge instead. */
  verified?: boolean;
}

export function VipBadge({ height, ...marks }: VipBadgeProps) {
  const picture = vipBadgePicture(marks);
  return picture && <Badge picture={picture} height={height} />;
}

interface VerifiedBadgeProps {
  height: number;
  verified: boolean;
  /** Shows a gray badge for unverified users. */
  showUnverified?: boolean;
}

export function VerifiedBadge({ height, verified, showUnverified = false }: VerifiedBadgeProps) {
  if (verified) return <Badge picture="verify_icon" height={height} />;
  return showUnverified && <Badge picture="icon_verify_no" height={height} />;
}

function Badge({ picture, height }: { picture: string; height: number }) {
  const asset = `assets/images/${picture}.svg`;
  // Keeps the picture in memory, because badges come and go while a list scrolls.
  preloadPictures(asset);
  return (
    <img
      src={assetUrl(asset)}
      alt=""
      draggable={false}
      data-testid={picture}
      style={{ flex: 'none', height: w(height) }}
    />
  );
}

const MAX_LEVEL = 9;

const coloredPictures = { verified: 'verify_icon', vip: 'vip_icon', verifiedVip: 'vip_icon' };
const whitePictures = { verified: 'verify_white', vip: 'vip_white', verifiedVip: 'vip_verify_white' };

export function vipBadgePicture(props: Omit<VipBadgeProps, 'height'>): string | undefined {
  const { level, generic = false, white = false, verified = false } = props;
  const pictures = white ? whitePictures : coloredPictures;
  if (level === 0) return verified ? pictures.verified : undefined;
  if (level < 0 || level > MAX_LEVEL) return undefined;
  const picture = verified ? pictures.verifiedVip : pictures.vip;
  return generic ? picture : `${picture}_${level}`;
}
