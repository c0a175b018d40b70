import { create, type JsonObject, type MessageInitShape } from '@bufbuild/protobuf';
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
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { autosaveDraft } from '@/app/stores/autosaveDraft';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import { type TextKey, t } from '@/app/texts/texts';
import { isLocalPath } from '@/device/files';
import { cropImageForUpload } from '@/media/cropImageForUpload';
import { pickImages } from '@/media/pickImages';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { explainPermission } from '@/ui_kit/permissions/ensurePermission';
import { isBlank } from '@/ui_kit/text/isBlank';
import { PictureUploads } from './PictureUploads';

export type Picture = 'logoUrl' | 'coverUrl';

const pictureSizesPx = { logoUrl: { width: 450, height: 450 }, coverUrl: { width: 1225, height: 450 } };

const MAX_CONTACTS = 5;

type PlaceFields = MessageInitShape<typeof ApplyClubReqSchema>;

/**
 * The input of the forms that add and edit a place. Its pictures are uploaded only when the user submits it.
 */
export class PlaceForm {
  /** The request that will be sent. It refers to new pictures by their local paths. */
  place: ApplyClubReq;
  isSent = false;
  /** Whether the map has no address for the selected point, so that the user must enter one. */
  isAddressUnknown = false;
  /** The last address that came from the map, not from the user. */
  private foundAddress = '';
  private readonly uploads: PictureUploads;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    /** The place as it was on the server when the form was opened. */
    private original: PlaceFields = {},
    /** Whether the category and the name can't be changed, because the place already exists. */
    readonly hasFixedName = false,
    /** Fetches the place again, because other users may have edited it since the form was opened. */
    private readonly fetchLatest?: () => Promise<PlaceFields | undefined>,
  ) {
    this.place = withContactRow(original);
    this.uploads = new PictureUploads(services.device.files);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, { place: observable }, { autoBind: true, deep: false });
  }

  get isChanged(): boolean {
    return !compareStructural(this.json, this.originalJson);
  }

  get filled(): ApplyClubReq {
    return withoutEmptyContacts(this.place);
  }

  private get json(): JsonObject {
    return messageToJsonMap(ApplyClubReqSchema, this.filled);
  }

  private get originalJson(): JsonObject {
    return messageToJsonMap(ApplyClubReqSchema, withoutEmptyContacts(withContactRow(this.original)));
  }

  autosaveAs(key: UnsentKey): Disposer {
    return autosaveDraft(this.services.cache, key, { read: () => this.draft, restore: this.restore });
  }

  /** The stored draft. Undefined if there is nothing to store. */
  get draft(): JsonObject | undefined {
    const { isChanged, isSent, json, foundAddress, originalJson, uploads } = this;
    if (!isChanged || isSent) return undefined;
    return { ...json, foundAddress, before: originalJson, uploaded: uploads.uploadedPaths };
  }

  get hasPosition(): boolean {
    return this.place.lat !== 0 && this.place.lng !== 0;
  }

  /** The message for the first required field that is empty. */
  get missing(): TextKey | undefined {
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
    this.foundAddress = String(draft.foundAddress ?? '');
    this.uploads.restore((draft.uploaded ?? {}) as Record<string, string>);
    this.place = withContactRow(
      mergeProto3Json(ApplyClubReqSchema, create(ApplyClubReqSchema), draft, { ignoreUnknownFields: true }),
    );
    if (draft.before) this.updateUnchangedFields(draft.before as JsonObject);
    for (const picture of ['logoUrl', 'coverUrl'] as const) {
      const path = this.place[picture];
      const isStillOnPhone = isLocalPath(path) && (await this.services.device.files.find(path));
      if (!isStillOnPhone) runInAction(() => this.restorePicture(picture));
    }
  }

  reset(): void {
    this.removeFiles();
    this.place = withContactRow(this.original);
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

  async pickPicture(picture: Picture): Promise<void> {
    const [chosen] = await pickImages(this.services, { max: 1 });
    const cropped =
      chosen && (await cropImageForUpload({ picture: chosen, maxSize: pictureSizesPx[picture] }));
    if (!cropped) return;
    this.clearPicture(picture);
    this.change({ [picture]: cropped.path });
  }

  /** Removes a new picture. The form then shows the published one again. */
  clearPicture(picture: Picture): void {
    const path = this.place[picture];
    if (isLocalPath(path)) void this.services.device.files.remove(path);
    this.restorePicture(picture);
  }

  /**
   * Lets the user select the position on a map. The address of that point replaces the previous one, unless
   * the user has entered it themselves.
   */
  async pickLocation(): Promise<void> {
    const { hasPosition, place } = this;
    if (!hasPosition && !(await this.canOpenMap())) return showToast(t('placeEnableLocation'));
    // Without a start position, the map shows the user's surroundings.
    const start = hasPosition ? { latCode: place.lat, lngCode: place.lng } : {};
    const chosen = await openNamedRoute('/other_common_map_choose', start);
    if (!chosen?.latitude || !chosen.longitude) return;
    const { latitude: lat, longitude: lng, name, address } = chosen;
    const found = address || name;
    const { locationAddress } = this.place;
    const isSamePoint = lat === this.place.lat && lng === this.place.lng;
    // The search for the address has failed, but the previous address still applies.
    if (!found && isSamePoint) return;
    const isUserInput = locationAddress !== '' && locationAddress !== this.foundAddress;
    this.change({ lat, lng, locationAddress: isUserInput ? locationAddress : found });
    runInAction(() => {
      this.foundAddress = found;
      this.isAddressUnknown = !found;
    });
  }

  /**
   * Uploads the pictures, then sends the place. Resolves to false if a field is missing, if the user hasn't
   * changed anything, or if the place wasn't sent.
   */
  async submit(send: (place: ApplyClubReq) => Promise<unknown>): Promise<boolean> {
    if (this.missing) showToast(t(this.missing));
    if (this.missing || !this.isChanged) return false;
    await this.action.run(async () => {
      if (!(await this.refetchOriginal())) return;
      const pictures = await this.uploadPictures().catch(this.services.reportError);
      if (!pictures) return showToast(t('submitFailed'));
      const isSent = Boolean(await send({ ...this.filled, ...pictures }));
      runInAction(() => {
        this.isSent = isSent;
      });
      if (isSent) this.removeFiles();
    });
    return this.isSent;
  }

  private removeFiles(): void {
    void this.services.device.files.remove(...[this.place.logoUrl, this.place.coverUrl].filter(isLocalPath));
  }

  /** Resolves to false if the server doesn't respond. */
  private async refetchOriginal(): Promise<boolean> {
    if (!this.fetchLatest) return true;
    const latest = await this.fetchLatest();
    if (!latest) return false;
    runInAction(() => {
      const previousJson = this.originalJson;
      this.original = latest;
      this.updateUnchangedFields(previousJson);
    });
    return true;
  }

  /** Copies other users' edits into the fields that this user hasn't changed. */
  private updateUnchangedFields(previousOriginal: JsonObject): void {
    const { json, originalJson } = this;
    const latest = withContactRow(this.original);
    for (const field of Object.keys(this.original) as (keyof PlaceFields)[]) {
      const isUnchanged = compareStructural(json[field], previousOriginal[field]);
      const isOutdated = !compareStructural(originalJson[field], previousOriginal[field]);
      if (isUnchanged && isOutdated) this.change({ [field]: latest[field] });
    }
  }

  private restorePicture(picture: Picture): void {
    this.change({ [picture]: this.original[picture] ?? '' });
  }

  /**
   * Whether the map can open. It can open while the phone is still asking for the permission or looking for
   * its position: the map moves to the user once the position is known.
   */
  private async canOpenMap(): Promise<boolean> {
    const { location } = this.services;
    if (location.position) return true;
    if (!(await explainPermission(this.services, 'nearbySpots'))) return false;
    await this.action.run(() => location.locateWithTimeout());
    return location.isRequestingPermission || location.isAllowed !== false;
  }

  private async uploadPictures(): Promise<Pick<ApplyClubReq, Picture>> {
    const { logoUrl, coverUrl } = this.place;
    const { upload } = this.uploads;
    const [logo, cover] = await Promise.all([upload(logoUrl), upload(coverUrl)]);
    return { logoUrl: logo, coverUrl: cover };
  }
}

function withoutEmptyContacts(place: ApplyClubReq): ApplyClubReq {
  const contactExtra = place.contactExtra.filter(({ type, id }) => type.trim() || id.trim());
  return { ...place, contactExtra };
}

/** The form always shows at least one row for a contact. */
function withContactRow(fields: PlaceFields): ApplyClubReq {
  const place = create(ApplyClubReqSchema, fields);
  if (place.contactExtra.length === 0) place.contactExtra.push(create(ContactExtraSchema));
  return place;
}
