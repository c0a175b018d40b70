import { makeAutoObservable, observable } from 'mobx';
import type { Services } from '@/app/services';
import { isTemporaryFailure } from '@/device/http';
import { loadFramedPage } from './framedPage';
import { isOutsideLink, isTrusted, openExternalUrl } from './links';

/** A web page in the history. The same page can be visited several times. */
interface Visit {
  readonly url: string;
  /**
   * - offline: the page can't be loaded at the moment, but the user can retry.
   * - blocked: the app can't or mustn't show the page. The user can copy its URL and open it in a browser.
   */
  status: 'loading' | 'loaded' | 'offline' | 'blocked';
  /** Set once the page has loaded. */
  html?: string;
}

interface RequiredServices {
  settings: Pick<Services['settings'], 'isDark'>;
  links: Pick<Services['links'], 'open'>;
}

/** Shows pages of trusted websites inside the app, with a history for the back button. */
export class InAppWebController {
  /** The last one is the current page. There is always at least one. */
  visits: Visit[] = [];

  constructor(
    private readonly services: RequiredServices,
    url: string,
    private readonly closePage: () => void,
    private readonly load = loadFramedPage,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    this.visits = [newVisit(url)];
  }

  async ready(): Promise<void> {
    const first = this.visits[0]!;
    if (first.status === 'loading') await this.loadVisit(first);
  }

  /** Opens a link of the current page: in the app, in another app, or as the next page of the history. */
  async openLink(url: string): Promise<void> {
    if (url.startsWith('quonapp://')) {
      this.closePage();
      this.services.links.open(url);
    } else if (isOutsideLink(url)) {
      openExternalUrl(url);
    } else if (url !== this.visits.at(-1)!.url) {
      const visit = newVisit(url);
      this.visits = [...this.visits, visit];
      if (visit.status === 'loading') await this.loadVisit(visit);
    }
  }

  get canGoBack(): boolean {
    return this.visits.length > 1;
  }

  /** Call this only if `canGoBack` is true. */
  back(): void {
    this.visits = this.visits.slice(0, -1);
  }

  /** Call this when a script has replaced the page with another one, which may not be trusted. */
  block(visit: Visit): void {
    this.update(visit, { status: 'blocked', html: undefined });
  }

  /** Loads a page for the first time, or again if the phone was offline. */
  async loadVisit(visit: Visit): Promise<void> {
    this.update(visit, { status: 'loading' });
    try {
      const html = await this.load(visit.url, this.services.settings.isDark);
      this.update(visit, { status: 'loaded', html });
    } catch (error) {
      this.update(visit, { status: isTemporaryFailure(error) ? 'offline' : 'blocked' });
    }
  }

  private update(visit: Visit, changes: Partial<Visit>): void {
    Object.assign(visit, changes);
  }
}

const newVisit = (url: string): Visit =>
  observable({ url, status: isTrusted(url) ? 'loading' : 'blocked', html: undefined });
