import { AppImage } from '../images/AppImage';

const KINDS = ['wechat', 'phone', 'facebook', 'instagram', 'x', 'qq', 'weibo', 'bili', 'douyin', 'xhs'];

/** The icon for a kind of contact, such as a messenger. Known kinds use the app's own icons. */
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
