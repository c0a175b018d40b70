import { makeAutoObservable, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { ApplyClubReqSchema } from '@/api/schema/gen/club/v1/club_pb';
import { submissionsOf } from '@/app/choices/Submissions';
import type { Ending, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { keepDraft } from '@/app/stores/keepDraft';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { applying, placeDraftKey } from './applying';
import { PlaceForm } from './PlaceForm';

/** A user tells of a place that the app doesn't know yet. What he has written waits for him until it is sent. */
export class PlaceCreateController implements PageController {
  isSubmitted = false;
  readonly form: PlaceForm;

  constructor(private readonly services: Services) {
    this.form = new PlaceForm(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Ending[] {
    const { form, services } = this;
    const read = () => (this.isSubmitted ? undefined : form.draft);
    return [keepDraft(services.cache, placeDraftKey(services), { read, restore: form.restore })];
  }

  async submit(): Promise<void> {
    const { missing } = this.form;
    if (missing) return showToast(t(missing));
    await this.form.submit(async (place) => {
      const json = messageToJsonMap(ApplyClubReqSchema, place);
      if (!(await submissionsOf(this.services).submit(applying, json))) return;
      runInAction(() => {
        this.isSubmitted = true;
      });
      this.form.removeFiles();
    });
  }
}
