/*
 * Draws the promotion as a single button with icon, name and rotating texts. A tap hands the
 * partner to `openPartner`.
 */
import { observer } from 'mobx-react-lite';
import type { CooperationData } from '@/api/schema/gen/system/v1/system_pb';
import { useServices } from '@/app/services';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { openPartner } from './openPartner';
import styles from './PartnerBanner.module.css';
import { TextCarousel } from './TextCarousel';

const BUNDLED_ICON = 'health_biz_partner.png';

export const PartnerBanner = observer(function PartnerBanner({ partner }: { partner: CooperationData }) {
  const services = useServices();
  const { icon, name, carouselItems } = partner;
  // Compares only a part of the address, so the file is recognized under any host or folder. The
  // app then draws its own SVG and needs no download.
  const picture = icon.includes(BUNDLED_ICON)
    ? ({ source: 'asset', path: 'assets/source/biz_partner.svg' } as const)
    : ({ source: 'network', path: icon } as const);
  // Nobody awaits the tap handler, so a rejection of `openPartner` has to be caught here to be
  // reported.
  return (
    <Pressable
      className={styles.banner}
      onClick={() => void openPartner(services, partner).catch(services.reportError)}
      data-testid="biz_partner"
    >
      <AppImage {...picture} width={22} radius={7} fit="cover" />
      <b className={styles.name}>{name}</b>
      <TextCarousel texts={carouselItems} />
      <Icon name="assets/svgs/arrow_right.svg" width={10} color="var(--placeholder)" />
    </Pressable>
  );
});
