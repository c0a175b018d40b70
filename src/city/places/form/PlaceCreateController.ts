import { create } from '@bufbuild/protobuf';
import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { ClubClub } from '@/api/client/club';
import { ApplyClubReqSchema } from '@/api/schema/gen/club/v1/club_pb';
import type { Ending, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { PlaceForm } from './PlaceForm';
import { PlaceWork } from './PlaceWork';

const DRAFT = 'create_club_cache';
/** In ms: an app that is ended while somebody writes loses no more than that. */
const KEEP_DELAY = 500;

/** A user tells of a place that the app doesn't know yet. What he has written waits for him until it is sent. */
export class PlaceCreateController implements PageController {
  isSubmitted = false;
  readonly form: PlaceForm;
  private readonly work: PlaceWork;

  constructor(private readonly services: Services) {
    this.form = new PlaceForm(services);
    this.work = new PlaceWork(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Ending[] {
    void this.restore();
    return [
      reaction(
        () => this.form.json,
        () => void this.keep(),
        { delay: KEEP_DELAY },
      ),
    ];
  }

  close(): void {
    void this.keep();
  }

  async submit(): Promise<void> {
    const { missing } = this.form;
    if (missing) return showToast(t(missing));
    await this.work.send(this.form, async (place) => {
      if (!(await ClubClub.applyClub(place))) return;
      runInAction(() => {
        this.isSubmitted = true;
      });
      this.form.removeFiles();
      await this.services.cache.remove(DRAFT);
    });
  }

  private async keep(): Promise<void> {
    if (!this.isSubmitted) await this.services.cache.cacheReplyJson(DRAFT, this.form.json);
  }

  private async restore(): Promise<void> {
    const draft = await this.services.cache.readMessage(DRAFT, ApplyClubReqSchema);
    // Whoever was quicker than the phone's storage has the last word.
    if (!draft || Object.keys(this.form.json).length > 0) return;
    this.form.fill(create(ApplyClubReqSchema, draft));
    await this.form.dropLostPictures();
  }
}
