import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { homeOf } from '@/map/home/HomeController';
import { banners } from '@/ui_kit/feedback/banners';
import { FresherBanner } from '@/ui_kit/feedback/FresherBanner';

const BANNER_DURATION_MS = 8000;

interface Newcomer {
  kind: 'user' | 'place';
  id: number;
  avatar: string;
  title: string;
}

/**
 * Announces a new user or place nearby. While a banner is visible, further newcomers appear only on the map.
 */
export function showNewUserOrClubBanner(services: Services, { kind, id, avatar, title }: Newcomer): void {
  const { root } = services;
  homeOf(services)?.showNewcomers();
  if (banners.fresher || !root || root.showsSplashAd || navigator.isLocked('/user_user_home')) return;
  const onTap = () => {
    if (id === 0) return;
    banners.dismiss('fresher');
    const options = { replaceCurrent: true };
    if (kind === 'place') void openNamedRoute('/nearby_club_index', { clubId: id }, options);
    else void openNamedRoute('/user_user_home', { userId: id }, options);
  };
  const content = <FresherBanner kind={kind} avatar={avatar} title={title} onTap={onTap} />;
  banners.show('fresher', { content, durationMs: BANNER_DURATION_MS });
}
