import { create } from '@bufbuild/protobuf';
import { makeAutoObservable, reaction, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { ApplyClubReqSchema } from '@/api/schema/gen/club/v1/club_pb';
import { deedsOf } from '@/app/choices/Deeds';
import type { Ending, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { applying, placeDraftKey } from './applying';
import { PlaceForm } from './PlaceForm';
import { PlaceWork } from './PlaceWork';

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
      const json = messageToJsonMap(ApplyClubReqSchema, place);
      if (!(await deedsOf(this.services).do(applying, json))) return;
      runInAction(() => {
        this.isSubmitted = true;
      });
      this.form.removeFiles();
    });
  }

  private async keep(): Promise<void> {
    const { cache } = this.services;
    if (!this.isSubmitted) await cache.cacheReplyJson(placeDraftKey(this.services), this.form.json);
  }

  private async restore(): Promise<void> {
    const draft = await this.services.cache.readMessage(placeDraftKey(this.services), ApplyClubReqSchema);
    // Whoever was quicker than the phone's storage has the last word.
    if (!draft || Object.keys(this.form.json).length > 0) return;
    this.form.fill(create(ApplyClubReqSchema, draft));
    await this.form.dropLostPictures();
  }
}
