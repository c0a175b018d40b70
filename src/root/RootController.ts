import { makeAutoObservable, observable } from 'mobx';
import { type Guide, guides } from '@/app/navigation/guides';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import type { RootScreen, TabName } from '@/app/navigation/RootScreen';
import type { RootTab } from '@/app/navigation/RootTab';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { enableFetchCode } from '@/device/fetchCode';
import { showToast } from '@/ui_kit/feedback/overlay';
import { SlidingPanelState } from '@/ui_kit/panels/SlidingPanelState';
import { trackLifecycle } from './lifecycle';
import { OnlineReporter } from './OnlineReporter';
import { SplashAd } from './SplashAd';
import { runStartTasks } from './startTasks';

const DOUBLE_TAP_MS = 300;
const DOUBLE_BACK_MS = 1000;

/** Controls the root screen: its tabs, the drawer, the guides and the splash ad, and closing the app. */
export class RootController implements RootScreen, PageController {
  selectedTab = 0;
  readonly drawer = new SlidingPanelState();
  readonly splashAd = new SplashAd();
  private readonly requestedGuides = new Set<Guide>();
  private readonly onlineReporter: OnlineReporter;
  private lastTap = { tab: -1, time: 0 };
  private lastBack = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly services: Services,
    readonly tabs: readonly RootTab[],
  ) {
    this.onlineReporter = new OnlineReporter(services.store);
    services.root = this;
    makeAutoObservable<this, 'requestedGuides'>(
      this,
      { requestedGuides: observable },
      { autoBind: true, deep: false },
    );
  }

  ready(): Disposer[] {
    enableFetchCode();
    this.splashAd.startTimeout();
    const { services } = this;
    runStartTasks(services);
    services.links.openGate();
    return [
      trackLifecycle(services),
      services.device.lifecycle.whileVisible(
        () => void this.tabs[this.selectedTab]?.onAppResumed?.(services),
      ),
    ];
  }

  close(): void {
    this.splashAd.close();
    this.services.links.closeGate();
    if (this.services.root === this) this.services.root = undefined;
  }

  get showsSplashAd(): boolean {
    const { ads, currentUser } = this.services;
    return this.splashAd.isOpen && ads.adReady && !currentUser.isVip;
  }

  get shownTab(): TabName | undefined {
    return this.tabs[this.selectedTab]?.icon;
  }

  /** The guides of the selected tab, the topmost last. */
  get shownGuides(): Guide[] {
    return [...this.requestedGuides].filter((guide) => guides[guide].tab === this.selectedTab);
  }

  showGuide(guide: Guide): void {
    this.requestedGuides.add(guide);
  }

  dismissGuide(guide: Guide): void {
    this.requestedGuides.delete(guide);
    this.services.store.setBool(guides[guide].dismissedKey, true);
  }

  onTabTapped(index: number): void {
    const now = performance.now();
    const isDoubleTap =
      index === this.selectedTab && index === this.lastTap.tab && now - this.lastTap.time < DOUBLE_TAP_MS;
    const onDoubleTap = this.tabs[index]?.onDoubleTap;
    this.lastTap = { tab: isDoubleTap ? -1 : index, time: now };
    if (isDoubleTap && onDoubleTap) onDoubleTap(this.services);
    else this.onTabSelected(index);
  }

  onTabSelected(index: number): void {
    if (this.services.store.getBool('teenage_mode')) navigator.showOpenFailure('locked');
    else this.showTab(index);
  }

  /** Also closes the drawer, in case the user came to this page through it. */
  showTab(index: number): void {
    this.drawer.hidePanel();
    if (index === this.selectedTab) return;
    this.selectedTab = index;
    this.onlineReporter.reportIfDue();
    this.tabs[index]?.onSelected?.(this.services);
  }

  /** Runs when the user taps the phone's status bar. */
  scrollCurrentTabToTop(): void {
    this.tabs[this.selectedTab]?.scrollToTop?.(this.services);
  }

  /** The root screen can't be closed. Pressing back twice within a second closes the app. */
  back(): void {
    const now = performance.now();
    if (this.drawer.isOpen) {
      this.drawer.hidePanel();
    } else if (now - this.lastBack <= DOUBLE_BACK_MS) {
      this.services.leaveApp();
    } else {
      this.lastBack = now;
      showToast(t('backAgainToExit'));
    }
  }
}
