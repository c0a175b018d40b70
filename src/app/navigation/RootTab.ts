import type { ComponentType } from 'react';
import type { Services } from '../services';
import type { TextKey } from '../texts/texts';
import type { TabName } from './RootScreen';

/** One of the root screen's tabs, as the subsystem that owns it describes it. */
export interface RootTab {
  label: TextKey;
  /** Names its pictures: "assets/images/nav_" and this. */
  icon: TabName;
  load: () => Promise<{ default: ComponentType<RootTabProps> }>;
  /** Reads ahead what the page will show first. */
  preload?(services: Services): unknown;
  /** The page reaches below the bottom bar, which is clear over it. */
  extendsUnderBar?: boolean;
  /** The number on its icon, observable. */
  badge?(services: Services): number;
  /** What happens besides showing the page when the user comes here from another tab. */
  onSelected?(services: Services): unknown;
  /** The same when he comes back to the app and finds it there: what it shows may be hours old. */
  onAppResumed?(services: Services): unknown;
  /** What two quick taps do while it is shown. */
  onDoubleTap?(services: Services): unknown;
  /** Brings its list back to the top. */
  scrollToTop?(services: Services): unknown;
}

export interface RootTabProps {
  tab: RootTab;
}
