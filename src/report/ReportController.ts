import { makeAutoObservable, runInAction } from 'mobx';
import { FeedComment, FeedPost } from '@/api/client/feed';
import { User } from '@/api/client/user';
import { formatDate } from '@/app/dates';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { autosaveText } from '@/app/stores/autosaveDraft';
import { t } from '@/app/texts/texts';
import { peopleOf } from '@/people/People';
import { showToast } from '@/ui_kit/feedback/overlay';
import { Evidence } from './Evidence';
import type { Reason, ReportKind } from './reasons';

export interface Reported {
  kind: ReportKind;
  id: number;
  /** The user blocks him already. */
  isBlocked?: boolean;
}

/** The last ones are remembered: the same complaint twice a day says nothing new. */
const REMEMBERED = 10;

/** A complaint in three steps: why, what happened, and thanks. */
export class ReportController implements PageController {
  reason?: Reason = undefined;
  description = '';
  /** Blocks the reported person as well. */
  blocksToo = false;
  isSending = false;
  isSubmitted = false;
  readonly evidence: Evidence;

  constructor(
    private readonly services: Services,
    readonly about: Reported,
  ) {
    this.evidence = new Evidence(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { kind, id } = this.about;
    const read = () => (this.isSubmitted ? '' : this.description);
    const key = this.services.currentUser.unsentKey('report_text', kind, id);
    return [autosaveText(this.services, key, read, this.describe)];
  }

  /** Comments are there to read: nobody has to show them. */
  get takesEvidence(): boolean {
    return this.about.kind !== 'comment';
  }

  get mayBlock(): boolean {
    return this.about.kind === 'user' && !this.about.isBlocked;
  }

  /** Something of it would be lost with the page. */
  get isFilled(): boolean {
    return !this.isSubmitted && (this.description !== '' || this.evidence.pictures.length > 0);
  }

  /** The server may have refused that. */
  get hasBlocked(): boolean {
    return this.blocksToo && peopleOf(this.services).get(this.about.id).isBlocking;
  }

  choose(reason: Reason | undefined): void {
    this.reason = reason;
  }

  describe(text: string): void {
    this.description = text;
  }

  setBlocksToo(blocksToo: boolean): void {
    this.blocksToo = blocksToo;
  }

  async submit(): Promise<void> {
    const { reason, evidence, services } = this;
    if (this.isSending || !reason) return;
    if (reason.needsEvidence && evidence.pictures.length === 0) return showToast(t('reportEvidenceNeeded'));
    this.isSending = true;
    const complaint = this.wording(reason);
    try {
      if (!this.known.includes(complaint) && !(await this.send(reason))) return;
      this.remember(complaint);
      if (this.blocksToo) void peopleOf(services).block(this.about.id);
      runInAction(() => {
        this.isSubmitted = true;
      });
    } catch (error) {
      showToast(t('serviceUnavailable'));
      services.reportError(error);
    } finally {
      runInAction(() => {
        this.isSending = false;
      });
    }
  }

  private async send({ title }: Reason): Promise<boolean> {
    const { kind, id } = this.about;
    const [category, opinion] = [t(title), this.description];
    if (kind === 'comment') return FeedComment.reportComment(category, id, opinion);
    const screenshot = await this.evidence.upload();
    return kind === 'post'
      ? FeedPost.reportPost({ postId: id, category, opinion, screenshot })
      : User.reportUser({ sourceId: id, category, opinion, screenshot });
  }

  private get key() {
    return this.services.currentUser.userKey(`_report_${this.about.kind}_list`);
  }

  private get known(): readonly string[] {
    return this.services.store.getStringList(this.key);
  }

  /** Another reason is another complaint, and so is one with a screenshot that was missing. */
  private wording({ title }: Reason): string {
    const { about, description, evidence } = this;
    const today = formatDate(new Date(), 'yyyy-M-d');
    return JSON.stringify([about.id, today, title, description, evidence.pictures.map(({ path }) => path)]);
  }

  private remember(complaint: string): void {
    const known = [...this.known.filter((other) => other !== complaint), complaint];
    void this.services.store.setStringList(this.key, known.slice(-REMEMBERED));
  }
}
