import type { ComponentType } from 'react';
import type { Services } from '../services';
import type { TextKey } from '../texts/texts';
import type { Guide } from './guides';

/** One of the root screen's tabs, as the subsystem that owns it describes it. */
export interface RootTab {
  label: TextKey;
  /** Names its pictures: "assets/images/nav_" and this. */
  icon: 'map' | 'near' | 'post' | 'chat' | 'me';
  load: () => Promise<{ default: ComponentType<RootTabProps> }>;
  /** Reads ahead what the page will show first. */
  prepare?(services: Services): unknown;
  /** The page reaches below the bottom bar, which is clear over it. */
  underBar?: boolean;
  /** The number on its icon, observable. */
  badge?(services: Services): number;
  /** What happens besides showing the page when the user comes here from another tab. */
  onChosen?(services: Services): unknown;
  /** What two quick taps do while it is shown. */
  onDoubleTap?(services: Services): unknown;
  /** Brings its list back to the top. */
  scrollToTop?(services: Services): unknown;
}

export interface RootTabProps {
  tab: RootTab;
}

/** The root screen as the pages on it and what announces itself over it know it. */
export interface RootScreen {
  readonly tabs: readonly RootTab[];
  readonly selectedTab: number;
  readonly showsSplashAd: boolean;
  /** Beside the tabs, with what isn't needed every day. */
  readonly drawer: { toggle(): void };
  showTab(index: number): void;
  showGuide(guide: Guide): void;
}
