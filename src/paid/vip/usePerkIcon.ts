/*
 * Builds the path of a perk's icon for the current theme: 'ad' becomes
 * `assets/images/vip_info_ad_dark.svg` in dark mode.
 */
import { useServices } from '@/app/services';

export function usePerkIcon(icon: string): string {
  const { isDark } = useServices().settings;
  return `assets/images/vip_info_${icon}_${isDark ? 'dark' : '25'}.svg`;
}
