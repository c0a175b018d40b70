import { AppImage } from '@/ui_kit/images/AppImage';

/** The "new" badge on recently added functions. */
export const NewMark = ({ className }: { className?: string }) => (
  <AppImage
    source="asset"
    path="assets/images/vip_center_new.svg"
    width={25}
    height={13}
    className={className}
  />
);
