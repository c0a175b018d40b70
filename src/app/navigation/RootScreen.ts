import type { Guide } from './guides';

export type TabName = 'map' | 'near' | 'post' | 'chat' | 'me';

/** What the tabs' pages and the banners can use of the root screen. */
export interface RootScreen {
  readonly shownTab: TabName;
  readonly showsSplashAd: boolean;
  /** The menu that slides in from the side. */
  readonly drawer: { toggle(): void };
  showTab(name: TabName): void;
  showGuide(guide: Guide): void;
}
