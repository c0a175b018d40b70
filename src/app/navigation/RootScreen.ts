import type { Guide } from './guides';
import type { TabName } from './TabName';

/** The part of the root screen that other subsystems can use. */
export interface RootScreen {
  readonly shownTab: TabName;
  readonly showsSplashAd: boolean;
  /** The menu that slides in from the side. */
  readonly drawer: { toggle(): void };
  showTab(name: TabName): void;
  showGuide(guide: Guide): void;
}
