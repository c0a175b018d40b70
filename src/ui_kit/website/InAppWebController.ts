import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import { isTemporaryFailure } from '@/device/http';
import { loadFramedPage } from './framedPage';
import { isOutsideLink, isTrusted, openExternalUrl } from './links';

/** One page of the way that the user has taken. */
interface Visit {
  step: number;
  url: string;
  /** Absent while the page is on its way. */
  html?: string;
  /** It can't be shown here: the user gets its address to copy. */
  failed: boolean;
  /** The line is at fault: it can be tried again. */
  isLost?: boolean;
}

/** Shows a web page of a trusted site, follows its links, and finds the way back. */
export class InAppWebController {
  visits: Visit[] = [];

  constructor(
    private readonly services: Pick<Services, 'settings' | 'links'>,
    url: string,
    private readonly leave: () => void,
    private readonly load = loadFramedPage,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    this.visits = [{ step: 0, url, failed: !isTrusted(url) }];
  }

  async ready(): Promise<void> {
    const [first] = this.visits;
    if (!first!.failed) await this.visit(first!.url);
  }

  /** A link that was tapped in the page. */
  async follow(url: string): Promise<void> {
    if (url.startsWith('quonapp://')) {
      this.leave();
      this.services.links.open(url);
    } else if (isOutsideLink(url)) {
      openExternalUrl(url);
    } else if (url !== this.visits.at(-1)!.url) {
      const failed = !isTrusted(url);
      const step = this.visits.length;
      this.visits = [...this.visits, { step, url, failed }];
      if (!failed) await this.visit(url, step);
    }
  }

  get canGoBack(): boolean {
    return this.visits.length > 1;
  }

  back(): void {
    this.visits = this.visits.slice(0, -1);
  }

  /** A script of the page tried to lead elsewhere, past its links: nothing is left to see. */
  lose(url: string, step: number): void {
    this.settle(url, step, { html: undefined, failed: true });
  }

  async visit(url: string, step = 0): Promise<void> {
    this.settle(url, step, { isLost: false });
    const outcome = await this.load(url, this.services.settings.isDark).then(
      (html) => ({ html }),
      (error) => (isTemporaryFailure(error) ? { isLost: true } : { failed: true }),
    );
    this.settle(url, step, outcome);
  }

  /** The way may lead to the same page twice. */
  private settle(url: string, step: number, outcome: Partial<Visit>): void {
    this.visits = this.visits.map((visit) =>
      visit.url === url && visit.step === step ? { ...visit, ...outcome } : visit,
    );
  }
}
