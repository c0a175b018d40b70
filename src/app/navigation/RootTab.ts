import type { ComponentType } from 'react';
import type { Services } from '../services';
import type { TextKey } from '../texts/texts';
import type { TabName } from './TabName';

/** A tab of the root screen. The subsystem that owns the tab defines it. */
export interface RootTab {
  label: TextKey;
  /** Also part of the icon's file names, `assets/images/nav_<name>_true.svg` and `…_false.svg`. */
  name: TabName;
  load: () => Promise<{ default: ComponentType<RootTabProps> }>;
  /** Runs before the user first opens the tab, to load the data that its page shows first. */
  preload?(services: Services): unknown;
  /** The page extends below the bottom bar, which is transparent on this tab. */
  extendsUnderBar?: boolean;
  /** The number on the tab's icon, for example of unread messages. It must be observable. */
  badge?(services: Services): number;
  /** Runs when the user switches to this tab from another one. */
  onSelected?(services: Services): unknown;
  /** Runs when the user returns to the app and this tab is selected. The tab's data may be hours old. */
  onAppResumed?(services: Services): unknown;
  /** Runs when the user double-taps the icon of the selected tab. */
  onDoubleTap?(services: Services): unknown;
  scrollToTop?(services: Services): unknown;
}

export interface RootTabProps {
  tab: RootTab;
}
