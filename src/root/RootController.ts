import { makeAutoObservable, observable } from 'mobx';
import { type Guide, guides } from '@/app/navigation/guides';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { navigator } from '@/app/navigation/Navigator';
import type { RootScreen, TabName } from '@/app/navigation/RootScreen';
import type { RootTab } from '@/app/navigation/RootTab';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { noteStarted } from '@/device/fetchCode';
import { showToast } from '@/ui_kit/feedback/overlay';
import { SlidingPanelState } from '@/ui_kit/panels/SlidingPanelState';
import { trackLifecycle } from './lifecycle';
import { OnlineReport } from './OnlineReport';
import { SplashAd } from './SplashAd';
import { runStartTasks } from './startTasks';

const doubleTap = 300;
const doubleBack = 1000;

/** The root screen: which tab is shown, what lies beside and over it, and the way out of the app. */
export class RootController implements RootScreen, PageController {
  selectedTab = 0;
  readonly drawer = new SlidingPanelState();
  readonly splashAd = new SplashAd();
  private readonly askedGuides = new Set<Guide>();
  private readonly onlineReport: OnlineReport;
  private lastTap = { tab: -1, time: 0 };
  private lastBack = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly services: Services,
    readonly tabs: readonly RootTab[],
  ) {
    this.onlineReport = new OnlineReport(services.store);
    services.root = this;
    makeAutoObservable<this, 'askedGuides'>(
      this,
      { askedGuides: observable },
      { autoBind: true, deep: false },
    );
  }

  ready(): Disposer[] {
    noteStarted();
    this.splashAd.startTimeout();
    const { services } = this;
    runStartTasks(services);
    services.links.openGate();
    return [
      trackLifecycle(services),
      services.device.lifecycle.whileSeen(() => void this.tabs[this.selectedTab]?.onAppResumed?.(services)),
    ];
  }

  close(): void {
    this.splashAd.close();
    this.services.links.closeGate();
    if (this.services.root === this) this.services.root = undefined;
  }

  get showsSplashAd(): boolean {
    const { ads, currentUser } = this.services;
    return this.splashAd.open && ads.adReady && !currentUser.isVip;
  }

  get shownTab(): TabName | undefined {
    return this.tabs[this.selectedTab]?.icon;
  }

  /** Those whose tab is shown, the newest on top. */
  get shownGuides(): Guide[] {
    return [...this.askedGuides].filter((guide) => guides[guide].tab === this.selectedTab);
  }

  showGuide(guide: Guide): void {
    this.askedGuides.add(guide);
  }

  dismissGuide(guide: Guide): void {
    this.askedGuides.delete(guide);
    this.services.store.setBool(guides[guide].dismissedKey, true);
  }

  /** A tap on the bottom bar. */
  onTabTapped(index: number): void {
    const now = performance.now();
    const again =
      index === this.selectedTab && index === this.lastTap.tab && now - this.lastTap.time < doubleTap;
    const onDoubleTap = this.tabs[index]?.onDoubleTap;
    this.lastTap = { tab: again ? -1 : index, time: now };
    if (again && onDoubleTap) onDoubleTap(this.services);
    else this.onTabSelected(index);
  }

  onTabSelected(index: number): void {
    if (this.services.store.getBool('teenage_mode')) navigator.showOpenFailure('locked');
    else this.showTab(index);
  }

  /** Whoever is sent here by a page may have come to it by the drawer. */
  showTab(index: number): void {
    this.drawer.hidePanel();
    if (index === this.selectedTab) return;
    this.selectedTab = index;
    this.onlineReport.reportIfDue();
    this.tabs[index]?.onSelected?.(this.services);
  }

  /** A tap on the phone's status bar. */
  scrollCurrentTabToTop(): void {
    this.tabs[this.selectedTab]?.scrollToTop?.(this.services);
  }

  /** The root screen never closes; two presses in a row end the app. */
  back(): void {
    const now = performance.now();
    if (this.drawer.isOpen) {
      this.drawer.hidePanel();
    } else if (now - this.lastBack <= doubleBack) {
      this.services.leaveApp();
    } else {
      this.lastBack = now;
      showToast(t('backAgainToExit'));
    }
  }
}
