import { makeAutoObservable, runInAction } from 'mobx';
import { ClubClub } from '@/api/client/club';
import type { GetClubDetailReply } from '@/api/schema/gen/club/v1/club_pb';
import type { Ending } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { keepDraft } from '@/app/stores/keepDraft';
import { t } from '@/app/texts/texts';
import { mayLeave } from '@/ui_kit/dialogs/mayLeave';
import { showToast } from '@/ui_kit/feedback/overlay';
import { PlaceForm } from './PlaceForm';

/** A user corrects what the app tells of a place. */
export class PlaceEditController {
  readonly form: PlaceForm;
  private isSaved = false;

  constructor(
    private readonly services: Services,
    private readonly place: GetClubDetailReply,
    /** Whether its type and name are still to be told. */
    isCreate: boolean,
    private readonly leave: (result?: { edit: true }) => void,
  ) {
    this.form = new PlaceForm(services, fieldsOf(place), !isCreate, () => latest(place.clubId));
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Ending[] {
    const { form, services, place } = this;
    const { cache, currentUser } = services;
    const read = () => (this.isSaved ? undefined : form.draft);
    return [
      keepDraft(cache, currentUser.begunKey('place_draft', place.clubId), { read, restore: form.restore }),
    ];
  }

  /** Back asks first when something would be lost. */
  async askToLeave(): Promise<void> {
    if (!(await mayLeave())) return;
    this.form.reset();
    this.leave();
  }

  async save(): Promise<void> {
    const { missing } = this.form;
    if (missing) return showToast(t(missing));
    if (!this.form.isChanged) return;
    await this.form.submit(async ({ $typeName, ...place }) => {
      if (!(await ClubClub.updateClub({ ...place, clubId: this.place.clubId }))) return;
      runInAction(() => {
        this.isSaved = true;
      });
      this.form.removeFiles();
      this.leave({ edit: true });
      showToast(t('reportPlaceSubmitted'));
    });
  }
}

async function latest(clubId: number) {
  const place = await ClubClub.getClubDetail(clubId);
  return place && fieldsOf(place);
}

/** What can be said of a place, without what the back end adds. */
function fieldsOf(place: GetClubDetailReply) {
  const { name, description, contactPhone, contactWechat, locationAddress, lng, lat } = place;
  const { logoUrl, coverUrl, placeCategory } = place;
  const contactExtra = place.contactExtra.map(({ type, id }) => ({ type, id }));
  return {
    ...{ name, description, contactPhone, contactWechat, contactExtra, locationAddress, lng, lat },
    ...{ logoUrl, coverUrl, placeCategory },
  };
}
