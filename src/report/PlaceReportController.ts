/*
 * Collects an issue, a description and a picture for a report about a place, and sends them as one
 * text with an optional image. While the page is open, the description is autosaved as a draft.
 * Submitting checks the input, uploads the picture, sends the text and only then marks the report
 * as submitted, which empties the draft. After a failure the input stays, so the user can submit
 * again.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import { ClubClub } from '@/api/client/club';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { autosaveText } from '@/app/stores/autosaveDraft';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { escapeMarkup } from '@/ui_kit/richtext/escapeMarkup';
import { isBlank } from '@/ui_kit/text/isBlank';
import { Evidence } from './Evidence';

/**
 * Each entry is also the key of its text, which `submit` passes to `t`.
 */
export const placeIssues = [
  'placeIssueWrongInfo',
  'placeIssueClosed',
  'placeIssueBadExperience',
  'others',
] as const satisfies TextKey[];

type PlaceIssue = (typeof placeIssues)[number];

/** A report of a problem with a place. It needs a description or a picture. */
export class PlaceReportController implements PageController {
  /**
   * The explicit undefined creates the property, and `makeAutoObservable` only tracks properties
   * that exist when it runs.
   */
  issue?: PlaceIssue = undefined;
  details = '';
  isSending = false;
  private isSubmitted = false;
  readonly evidence: Evidence;

  constructor(
    private readonly services: Services,
    private readonly place: { id: number; name: string },
    private readonly onSubmitted: () => void,
  ) {
    // The limit is 1 because `submit` sends only the first uploaded path.
    this.evidence = new Evidence(services, { maxPictures: 1 });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    // The key contains the place's id, so drafts about different places don't overwrite each
    // other.
    const key = this.services.currentUser.unsentKey('report_text', 'club', this.place.id);
    // After the report is sent, the draft reads as empty and the stored text is deleted, while
    // `details` stays as it was.
    const readDraft = () => (this.isSubmitted ? '' : this.details);
    return [autosaveText(this.services, key, readDraft, this.setDetails)];
  }

  chooseIssue(issue: PlaceIssue): void {
    this.issue = issue;
  }

  setDetails(details: string): void {
    this.details = details;
  }

  async submit(): Promise<void> {
    const { issue, details, evidence, place, services } = this;
    // `isSending` is set before the first `await`, so a second tap during the upload ends here and
    // doesn't send the report twice.
    if (!issue || this.isSending) return;
    const isEmpty = isBlank(details) && evidence.pictures.length === 0;
    if (isEmpty) return showToast(t('placeIssueEmpty'));
    this.isSending = true;
    try {
      // Without a picture, the array is empty and `image` is undefined.
      const [image] = await evidence.upload();
      const link = `<uri=quonapp://club?id=${place.id}>${escapeMarkup(place.name)}</uri>`;
      // The place's name and the description are escaped, so that characters in them can't be read
      // as markup. Only the link's own tag remains markup.
      const text = `【${link}】【${t(issue)}】${escapeMarkup(details)}`;
      // If the server refuses the report, the API client shows the error.
      if (!(await ClubClub.feedbackClub(text, image))) return;
      runInAction(() => {
        // This comes before `onSubmitted`, so the draft already reads as empty if the callback
        // closes the page.
        this.isSubmitted = true;
      });
      this.onSubmitted();
      showToast(t('reportPlaceSubmitted'));
    } catch (error) {
      showAndReportError(error, services.reportError, 'serviceUnavailable');
    } finally {
      // This also runs after the early return for a refused report, so the user can try again.
      runInAction(() => {
        this.isSending = false;
      });
    }
  }
}
