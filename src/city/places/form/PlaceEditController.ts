import { compareStructural, makeAutoObservable } from 'mobx';
import { ClubClub } from '@/api/client/club';
import type { GetClubDetailReply } from '@/api/schema/gen/club/v1/club_pb';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';
import { PlaceForm } from './PlaceForm';
import { PlaceWork } from './PlaceWork';

/** A user corrects what the app tells of a place. */
export class PlaceEditController {
  readonly form: PlaceForm;
  private readonly before: unknown;
  private readonly work: PlaceWork;

  constructor(
    services: Services,
    private readonly place: GetClubDetailReply,
    private readonly finish: () => void,
  ) {
    this.form = new PlaceForm(services, fieldsOf(place));
    this.before = this.form.json;
    this.work = new PlaceWork(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isChanged(): boolean {
    return !compareStructural(this.before, this.form.json);
  }

  close(): void {
    this.form.removeFiles();
  }

  async save(): Promise<void> {
    const { missing } = this.form;
    if (missing) return showToast(t(missing));
    if (!this.isChanged) return;
    await this.work.send(this.form, async ({ $typeName, ...place }) => {
      if (await ClubClub.updateClub({ ...place, clubId: this.place.clubId })) this.finish();
    });
  }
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
