/*
 * Pairs each path with a function that imports its page dynamically, so the pages' modules aren't
 * imported statically along with this list.
 */
import { page } from '@/app/navigation/page';

export const paidRoutes = [
  page('/me_vip_pop', () => import('./vip/VipPurchasePage')),
  page('/me_vip_center', () => import('./vip/VipCenterPage')),
  page('/me_coin_center', () => import('./sparks/CoinCenterPage')),
  page('/me_coin_history', () => import('./sparks/CoinHistoryPage')),
  page('/convo_calling', () => import('./sparkle/SparkleListPage')),
  page('/convo_calling_done', () => import('./sparkle/SparkleResultPage')),
];
