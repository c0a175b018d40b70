import type { Guide } from './guides';

export type TabName = 'map' | 'near' | 'post' | 'chat' | 'me';

/** The root screen as the pages on it and what announces itself over it know it. */
export interface RootScreen {
  readonly shownTab: TabName | undefined;
  readonly showsSplashAd: boolean;
  /** Beside the tabs, with what isn't needed every day. */
  readonly drawer: { toggle(): void };
  showTab(index: number): void;
  showGuide(guide: Guide): void;
}
