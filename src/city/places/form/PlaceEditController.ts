import { makeAutoObservable } from 'mobx';
import { ClubClub, type PlaceDetail } from '@/api/client/club';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { confirmDiscard } from '@/ui_kit/dialogs/confirmDiscard';
import { showToast } from '@/ui_kit/feedback/overlay';
import { PlaceForm } from './PlaceForm';

/** The form that edits a place. The edits appear only once the moderators have approved them. */
export class PlaceEditController {
  readonly form: PlaceForm;

  constructor(
    private readonly services: Services,
    private readonly place: PlaceDetail,
    /** Whether the moderators have rejected the place. The user can then change its category and name. */
    isRejected: boolean,
    private readonly leave: (result?: { edit: true }) => void,
  ) {
    this.form = new PlaceForm(services, {
      fields: fieldsOf(place),
      hasFixedName: !isRejected,
      fetchFields: () => fetchFields(place.clubId),
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  ready(): Disposer[] {
    const { currentUser } = this.services;
    return [this.form.autosaveAs(currentUser.unsentKey('place_draft', this.place.clubId))];
  }

  /** Called when the user goes back although there are unsaved changes. */
  async confirmLeave(): Promise<void> {
    if (!(await confirmDiscard())) return;
    this.form.discardChanges();
    this.leave();
  }

  async save(): Promise<void> {
    const { clubId } = this.place;
    const isSent = await this.form.submit(({ $typeName, ...place }) =>
      ClubClub.updateClub({ ...place, clubId }),
    );
    if (!isSent) return;
    this.leave({ edit: true });
    showToast(t('reportPlaceSubmitted'));
  }
}

async function fetchFields(placeId: number) {
  const place = await ClubClub.getClubDetail(placeId);
  return place && fieldsOf(place);
}

/** Returns the fields that users can edit. */
function fieldsOf(place: PlaceDetail) {
  return {
    placeCategory: place.placeCategory,
    name: place.name,
    description: place.description,
    logoUrl: place.logoUrl,
    coverUrl: place.coverUrl,
    contactPhone: place.contactPhone,
    contactWechat: place.contactWechat,
    contactExtra: place.contactExtra.map(({ type, id }) => ({ type, id })),
    locationAddress: place.locationAddress,
    lng: place.lng,
    lat: place.lat,
  };
}
