import { assetUrl, preloadPictures } from '../images/assets';
import { w } from '../layout/units';

interface VipBadgeProps {
  height: number;
  level: number;
  /** Leaves out the number of the level. */
  generic?: boolean;
  white?: boolean;
  verified?: boolean;
}

/** The badge for a VIP member's level. */
export function VipBadge({ height, ...marks }: VipBadgeProps) {
  const picture = vipBadgePicture(marks);
  return picture && <Badge picture={picture} height={height} />;
}

interface VerifiedBadgeProps {
  height: number;
  verified: boolean;
  /** Shows a grey badge for unverified users. */
  showUnverified?: boolean;
}

export function VerifiedBadge({ height, verified, showUnverified = false }: VerifiedBadgeProps) {
  if (verified) return <Badge picture="verify_icon" height={height} />;
  return showUnverified && <Badge picture="icon_verify_no" height={height} />;
}

function Badge({ picture, height }: { picture: string; height: number }) {
  const asset = `assets/images/${picture}.svg`;
  // Badges come and go while a list scrolls.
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

export function vipBadgePicture({ level, generic, white, verified }: Omit<VipBadgeProps, 'height'>) {
  if (level === 0) return verified ? (white ? 'verify_white' : 'verify_icon') : undefined;
  if (level < 0 || level > 9) return undefined;
  const kind = !white ? 'vip_icon' : verified ? 'vip_verify_white' : 'vip_white';
  return generic ? kind : `${kind}_${level}`;
}
