import { create, type JsonObject, type JsonValue, type MessageInitShape } from '@bufbuild/protobuf';
import { compareStructural, makeAutoObservable, observable, runInAction } from 'mobx';
import { mergeProto3Json, messageToJsonMap } from '@/api/client/protoJson';
import {
  type ApplyClubReq,
  ApplyClubReqSchema,
  type ContactExtra,
  ContactExtraSchema,
  PlaceCategory,
} from '@/api/schema/gen/club/v1/club_pb';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { autosaveDraft } from '@/app/stores/autosaveDraft';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import { type TextKey, t } from '@/app/texts/texts';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { isBlank } from '@/ui_kit/text/isBlank';
import { mergePlaceVersions } from './mergePlaceVersions';
import { type PictureField, PlacePictures } from './PlacePictures';
import { PositionPicker } from './PositionPicker';

const MAX_CONTACTS = 5;

type PlaceFields = MessageInitShape<typeof ApplyClubReqSchema>;

/** Resolves to a falsy value if the server refuses the place. */
type SendPlace = (place: ApplyClubReq) => Promise<unknown>;

interface EditedPlace {
  fields: PlaceFields;
  /** Whether the category and the name can no longer be changed. */
  hasFixedName: boolean;
  /** Fetches the fields again, because other users may have edited them in the meantime. */
  fetchFields: () => Promise<PlaceFields | undefined>;
}

/**
 * The state of the form that adds or edits a place. Unsent input is stored as a draft. Before submitting an
 * edited place, the form merges in the changes that other users have made in the meantime.
 */
export class PlaceForm {
  /** What the user sees and edits. It refers to new pictures by their local paths. */
  place: ApplyClubReq;
  isSent = false;
  readonly position: PositionPicker;
  readonly pictures: PlacePictures;
  readonly hasFixedName: boolean;
  /** The place as it was last fetched from the server. Empty for a new place. */
  private serverPlace: ApplyClubReq;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    /** Undefined if the form adds a new place. */
    private readonly editedPlace?: EditedPlace,
  ) {
    this.serverPlace = placeOf(editedPlace?.fields ?? {});
    this.hasFixedName = editedPlace?.hasFixedName ?? false;
    this.place = withContactRow(this.serverPlace);
    this.position = new PositionPicker(services, this);
    this.pictures = new PlacePictures(services, this);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, { place: observable }, { autoBind: true, deep: false });
  }

  get isChanged(): boolean {
    return !compareStructural(this.submittedPlace, this.serverPlace);
  }

  /** The place without the rows for contacts that the user has left empty. */
  private get submittedPlace(): ApplyClubReq {
    return withoutEmptyContacts(this.place);
  }

  autosaveAs(key: UnsentKey): Disposer {
    return autosaveDraft(this.services.cache, key, { read: () => this.draft, restore: this.restore });
  }

  /** The draft to store. Undefined if the user hasn't changed anything, or has already sent the form. */
  get draft(): JsonObject | undefined {
    if (!this.isChanged || this.isSent) return undefined;
    return {
      ...messageToJsonMap(ApplyClubReqSchema, this.submittedPlace),
      foundAddress: this.position.foundAddress,
      // When the draft is restored, this version shows which fields the user has changed.
      before: messageToJsonMap(ApplyClubReqSchema, this.serverPlace),
      uploaded: this.pictures.uploadedPaths,
    };
  }

  get hasPosition(): boolean {
    return this.place.lat !== 0 && this.place.lng !== 0;
  }

  /** The message for the first required field that is empty. */
  get missingFieldMessage(): TextKey | undefined {
    const { placeCategory, name, logoUrl, description, locationAddress } = this.place;
    if (!this.hasFixedName && placeCategory === PlaceCategory.UNSPECIFIED) return 'placeTypeMissing';
    if (!this.hasFixedName && isBlank(name)) return 'placeNameMissing';
    if (!logoUrl) return 'placeLogoMissing';
    if (isBlank(description)) return 'placeDescriptionMissing';
    return !isBlank(locationAddress) && this.hasPosition ? undefined : 'placeLocationMissing';
  }

  get hasRoomForContact(): boolean {
    return this.place.contactExtra.length < MAX_CONTACTS;
  }

  /** Restores a draft, unless the user has already changed the form. */
  async restore(draft: JsonObject): Promise<void> {
    if (this.isChanged) return;
    this.position.restore(String(draft.foundAddress ?? ''));
    const [base, mine] = [placeFromJson(draft.before ?? {}), placeFromJson(draft)];
    this.place = withContactRow(mergePlaceVersions({ base, mine, theirs: this.serverPlace }));
    await this.pictures.restore((draft.uploaded ?? {}) as Record<string, string>);
  }

  /** Call this before the form closes, so that the changes aren't kept as a draft. */
  discardChanges(): void {
    this.pictures.deleteFiles();
    this.place = withContactRow(this.serverPlace);
  }

  change(values: Partial<ApplyClubReq>): void {
    Object.assign(this.place, values);
  }

  addContact(): void {
    this.place.contactExtra.push(create(ContactExtraSchema));
  }

  changeContact(row: number, values: Partial<ContactExtra>): void {
    Object.assign(this.place.contactExtra[row]!, values);
  }

  restorePublishedPicture(field: PictureField): void {
    this.change({ [field]: this.serverPlace[field] });
  }

  /**
   * Uploads the pictures, then sends the place. Resolves to false if a field is missing, if the user hasn't
   * changed anything, or if the place wasn't sent.
   */
  async submit(send: SendPlace): Promise<boolean> {
    const { missingFieldMessage } = this;
    if (missingFieldMessage) showToast(t(missingFieldMessage));
    if (missingFieldMessage || !this.isChanged) return false;
    await this.action.run(() => this.uploadAndSend(send));
    return this.isSent;
  }

  private async uploadAndSend(send: SendPlace): Promise<void> {
    if (!(await this.mergeLatestEdits())) return;
    const { reportError } = this.services;
    const showError = (error: unknown) => showAndReportError(error, reportError, 'submitFailed');
    const pictures = await this.pictures.upload().catch(showError);
    if (!pictures) return;
    const isSent = Boolean(await send({ ...this.submittedPlace, ...pictures }));
    runInAction(() => {
      this.isSent = isSent;
    });
    if (isSent) this.pictures.deleteFiles();
  }

  /**
   * Merges in what other users have edited in the meantime. Resolves to false if the request fails. The user
   * has then seen an error.
   */
  private async mergeLatestEdits(): Promise<boolean> {
    if (!this.editedPlace) return true;
    const fields = await this.editedPlace.fetchFields();
    if (!fields) return false;
    runInAction(() => {
      const [base, mine, theirs] = [this.serverPlace, this.submittedPlace, placeOf(fields)];
      this.place = withContactRow(mergePlaceVersions({ base, mine, theirs }));
      this.serverPlace = theirs;
    });
    return true;
  }
}

const placeOf = (fields: PlaceFields): ApplyClubReq =>
  withoutEmptyContacts(create(ApplyClubReqSchema, fields));

const placeFromJson = (json: JsonValue): ApplyClubReq =>
  mergeProto3Json(ApplyClubReqSchema, create(ApplyClubReqSchema), json, { ignoreUnknownFields: true });

function withoutEmptyContacts(place: ApplyClubReq): ApplyClubReq {
  const contactExtra = place.contactExtra.filter(({ type, id }) => type.trim() || id.trim());
  return { ...place, contactExtra };
}

/** The form always shows at least one row for a contact. */
const withContactRow = (place: ApplyClubReq): ApplyClubReq =>
  place.contactExtra.length > 0 ? place : { ...place, contactExtra: [create(ContactExtraSchema)] };
