import { makeAutoObservable, observable } from 'mobx';
import { type Guide, guides } from '@/app/navigation/guides';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import type { RootScreen } from '@/app/navigation/RootScreen';
import type { RootTab } from '@/app/navigation/RootTab';
import type { TabName } from '@/app/navigation/TabName';
import { isTeenModeOn } from '@/app/navigation/teenMode';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { enableFetchCode } from '@/device/fetchCode';
import { showToast } from '@/ui_kit/feedback/overlay';
import { SlidingPanelState } from '@/ui_kit/panels/SlidingPanelState';
import { DoublePress } from './DoublePress';
import { trackLifecycle } from './lifecycle';
import { OnlineReporter } from './OnlineReporter';
import { SplashAd } from './SplashAd';
import { runStartTasks } from './startTasks';
import { watchMembership } from './watchMembership';

const DOUBLE_TAP_MS = 300;
const DOUBLE_BACK_MS = 1000;

/** Controls the root screen with its tabs, drawer, guides and splash ad. */
export class RootController implements RootScreen, PageController {
  shownTab: TabName = 'map';
  readonly drawer = new SlidingPanelState();
  readonly splashAd = new SplashAd();
  private readonly requestedGuides = observable.set<Guide>();
  private readonly onlineReporter: OnlineReporter;
  private readonly tabTaps = new DoublePress<TabName>(DOUBLE_TAP_MS);
  private readonly backPresses = new DoublePress(DOUBLE_BACK_MS);

  constructor(
    private readonly services: Services,
    readonly tabs: readonly RootTab[],
  ) {
    this.onlineReporter = new OnlineReporter(services.store);
    // From now on, other parts of the app can switch tabs and show guides.
    services.root = this;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    enableFetchCode();
    this.splashAd.startTimeout();
    const { services } = this;
    runStartTasks(services);
    services.links.onRootOpened();
    return [
      trackLifecycle(services),
      watchMembership(services),
      services.device.lifecycle.whileVisible(() => void this.currentTab?.onAppResumed?.(services)),
    ];
  }

  close(): void {
    this.splashAd.close();
    this.services.links.onRootClosed();
    if (this.services.root === this) this.services.root = undefined;
  }

  get showsSplashAd(): boolean {
    const { ads, currentUser } = this.services;
    return this.splashAd.isOpen && ads.adReady && !currentUser.isVip;
  }

  get currentTab(): RootTab | undefined {
    return this.tabs.find(({ name }) => name === this.shownTab);
  }

  /** The open guides of the current tab, from bottom to top. They appear when the splash ad has closed. */
  get shownGuides(): Guide[] {
    if (this.showsSplashAd) return [];
    return [...this.requestedGuides].filter((guide) => guides[guide].tab === this.shownTab);
  }

  showGuide(guide: Guide): void {
    this.requestedGuides.add(guide);
  }

  dismissGuide(guide: Guide): void {
    this.requestedGuides.delete(guide);
    this.services.store.setBool(guides[guide].dismissedKey, true);
  }

  onTabSelected(name: TabName): void {
    const isDoubleTap = this.tabTaps.press(name);
    if (isTeenModeOn(this.services.store)) navigator.showOpenFailure('locked');
    else if (isDoubleTap && name === this.shownTab) this.currentTab?.onDoubleTap?.(this.services);
    else this.showTab(name);
  }

  /** Also closes the drawer, because pages that were opened from the drawer can call this function. */
  showTab(name: TabName): void {
    this.drawer.hidePanel();
    if (name === this.shownTab) return;
    this.shownTab = name;
    this.onlineReporter.reportIfDue();
    this.currentTab?.onSelected?.(this.services);
  }

  /** Runs when the user taps the phone's status bar. */
  scrollCurrentTabToTop(): void {
    this.currentTab?.scrollToTop?.(this.services);
  }

  /** The root screen can't be closed. Pressing back twice within a second closes the app. */
  back(): void {
    if (this.drawer.isOpen) this.drawer.hidePanel();
    else if (this.backPresses.press()) this.services.leaveApp();
    else showToast(t('backAgainToExit'));
  }
}
