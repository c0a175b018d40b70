import { AppImage } from '../images/AppImage';

const KINDS = ['wechat', 'phone', 'facebook', 'instagram', 'x', 'qq', 'weibo', 'bili', 'douyin', 'xhs'];

/** The icon for a contact method. Known methods use the app's own icons, others the server's. */
export function ContactIcon({ icon }: { icon: string }) {
  const known = KINDS.find((kind) => icon.includes(`contact_${kind}.png`));
  return (
    <AppImage
      source={known ? 'asset' : 'network'}
      path={known ? `assets/chat/contact/contact_${known}.svg` : icon}
      width={34}
      height={34}
      fit="contain"
    />
  );
}
