/*
 * Holds the state of a report while the user fills it in, and submits it. `submit` first looks for
 * an equal report among those already sent; only if there is none does `send` upload the pictures
 * and then call the endpoint for the kind of subject. An accepted report is remembered, and only
 * then is the user blocked, if wanted. A failure leaves the input untouched, so `submit` can
 * simply be called again.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import { FeedComment, FeedPost } from '@/api/client/feed';
import { User } from '@/api/client/user';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { autosaveText } from '@/app/stores/autosaveDraft';
import { t } from '@/app/texts/texts';
import { peopleOf } from '@/people/People';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { Evidence } from './Evidence';
import type { Reason, ReportKind } from './reasons';
import { SentReports } from './SentReports';

export interface ReportSubject {
  kind: ReportKind;
  id: number;
  /** Whether the reported user is already blocked. Only set if the subject is a user. */
  isBlocked?: boolean;
}

/** The pages for reporting a post, a comment or a user. */
export class ReportController implements PageController {
  reason?: Reason = undefined;
  description = '';
  /** Whether submitting the report also blocks the reported user. */
  shouldBlock = false;
  isSending = false;
  isSubmitted = false;
  readonly evidence: Evidence;
  /**
   * Separate for each kind of subject, so a post and a user with the same id can't be confused.
   */
  private readonly sentReports: SentReports;

  constructor(
    private readonly services: Services,
    readonly subject: ReportSubject,
  ) {
    this.evidence = new Evidence(services);
    this.sentReports = new SentReports(services, subject.kind);
    // `autoBind` lets the pages pass methods such as `submit` as callbacks without losing `this`.
    // With `deep: false`, mobx notices when a field is replaced, but not when something inside its
    // value changes.
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { kind, id } = this.subject;
    // Once the report is submitted, the draft reads as empty, so the sent text isn't kept for
    // another report.
    const readDraft = () => (this.isSubmitted ? '' : this.description);
    const key = this.services.currentUser.unsentKey('report_text', kind, id);
    return [autosaveText(this.services, key, readDraft, this.setDescription)];
  }

  /** Comments need no screenshot: moderators can read the comment itself. */
  get acceptsEvidence(): boolean {
    return this.subject.kind !== 'comment';
  }

  get canBlock(): boolean {
    return this.subject.kind === 'user' && !this.subject.isBlocked;
  }

  /** Whether closing the page would discard input. */
  get hasUnsentInput(): boolean {
    return !this.isSubmitted && (this.description !== '' || this.evidence.pictures.length > 0);
  }

  /** Checks the actual state, because the server may refuse to block the user. */
  get hasBlocked(): boolean {
    return this.shouldBlock && peopleOf(this.services).get(this.subject.id).isBlocking;
  }

  chooseReason(reason: Reason | undefined): void {
    this.reason = reason;
  }

  setDescription(text: string): void {
    this.description = text;
  }

  setShouldBlock(shouldBlock: boolean): void {
    this.shouldBlock = shouldBlock;
  }

  async submit(): Promise<void> {
    const { reason, evidence, services } = this;
    // `isSending` keeps a second tap from sending the report twice while the first call is
    // running.
    if (this.isSending || !reason) return;
    const lacksEvidence = reason.needsEvidence && evidence.pictures.length === 0;
    if (lacksEvidence) return showToast(t('reportEvidenceNeeded'));
    this.isSending = true;
    // Collected before the first `await`, so what is remembered as sent is what was entered when
    // sending began, even if the user types on.
    const report = {
      subjectId: this.subject.id,
      reason: reason.title,
      description: this.description,
      picturePaths: evidence.pictures.map(({ path }) => path),
    };
    try {
      // A report that was already sent counts as accepted without a call to the server. The user
      // then sees the same success, and a wanted block is still carried out.
      const isAccepted = this.sentReports.has(report) || (await this.send(reason));
      // The report isn't remembered then and `isSubmitted` stays false, but `finally` still ends
      // the sending state.
      if (!isAccepted) return;
      this.sentReports.add(report);
      // Not awaited, so the confirmation doesn't wait for the blocking. This is why `hasBlocked`
      // looks at the actual state.
      if (this.shouldBlock) void peopleOf(services).block(this.subject.id);
      // Code after an `await` no longer belongs to the mobx action, so changes of the state need
      // one of their own.
      runInAction(() => {
        this.isSubmitted = true;
      });
    } catch (error) {
      showAndReportError(error, services.reportError, 'serviceUnavailable');
    } finally {
      runInAction(() => {
        this.isSending = false;
      });
    }
  }

  private async send({ title }: Reason): Promise<boolean> {
    const { kind, id } = this.subject;
    const category = t(title);
    const opinion = this.description;
    // Returns before the upload, as a report of a comment has no screenshot.
    if (kind === 'comment') return FeedComment.reportComment(category, id, opinion);
    // If the upload throws, no report is sent and `submit` shows the error.
    const screenshot = await this.evidence.upload();
    return kind === 'post'
      ? FeedPost.reportPost({ postId: id, category, opinion, screenshot })
      : User.reportUser({ sourceId: id, category, opinion, screenshot });
  }
}
