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
import { uploadImage } from '@/media/upload/uploadImage';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import { explainPermission } from '@/ui_kit/permissions/ensurePermission';
import { isBlank } from '@/ui_kit/text/isBlank';

export type Picture = 'logoUrl' | 'coverUrl';

/** In pixels: each picture has its shape. */
const largest = { logoUrl: { width: 450, height: 450 }, coverUrl: { width: 1225, height: 450 } };

const MAX_CONTACTS = 5;

type Fields = MessageInitShape<typeof ApplyClubReqSchema>;

/** What users tell of a place. Its pictures stay on the phone until it is sent. */
export class PlaceForm {
  /** As the back end is asked; new pictures go by their paths on the phone. */
  place: ApplyClubReq;
  isSent = false;
  /** The point that was chosen has no address: the user must write it himself. */
  isAddressUnknown = false;
  /** As the map had it for the last point. */
  private foundAddress = '';
  /**
   * The object paths of the pictures that have arrived. They go only once, also from another visit: by them a
   * place that is sent again is known to be the same.
   */
  private uploaded: Readonly<Record<string, string>> = {};
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Services,
    private original: Fields = {},
    /** Its type and its name stand already, and can't be changed here. */
    readonly hasFixedName = false,
    /** For what the back end has by now: others may have changed it since the phone heard of it. */
    private readonly ask?: () => Promise<Fields | undefined>,
  ) {
    this.place = withRow(original);
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, { place: observable }, { autoBind: true, deep: false });
  }

  get isChanged(): boolean {
    return !compareStructural(this.json, this.before);
  }

  get filled(): ApplyClubReq {
    return withoutEmptyRows(this.place);
  }

  private get json(): JsonObject {
    return messageToJsonMap(ApplyClubReqSchema, this.filled);
  }

  private get before(): JsonObject {
    return messageToJsonMap(ApplyClubReqSchema, withoutEmptyRows(withRow(this.original)));
  }

  /** Another visit goes on with what this one leaves. */
  autosaveAs(key: UnsentKey): Disposer {
    return autosaveDraft(this.services.cache, key, { read: () => this.draft, restore: this.restore });
  }

  /** Nothing as long as all is as it was. */
  get draft(): JsonObject | undefined {
    const { isChanged, isSent, json, foundAddress, before, uploaded } = this;
    return isChanged && !isSent ? { ...json, foundAddress, before, uploaded } : undefined;
  }

  get hasPosition(): boolean {
    return this.place.lat !== 0 && this.place.lng !== 0;
  }

  /** What to ask for first before it can be sent. */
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

  /**
   * Whoever was quicker than the phone's storage has the last word. A draft may be older than its pictures,
   * and than the addresses of those that others see.
   */
  async restore(draft: JsonObject): Promise<void> {
    if (this.isChanged) return;
    this.foundAddress = String(draft.foundAddress ?? '');
    this.uploaded = (draft.uploaded ?? {}) as Record<string, string>;
    this.place = withRow(
      mergeProto3Json(ApplyClubReqSchema, create(ApplyClubReqSchema), draft, { ignoreUnknownFields: true }),
    );
    if (draft.before) this.catchUp(draft.before as JsonObject);
    for (const picture of ['logoUrl', 'coverUrl'] as const) {
      const path = this.place[picture];
      if (isLocalPath(path) && (await this.services.device.files.find(path))) continue;
      runInAction(() => this.bringBack(picture));
    }
  }

  /** The user doesn't want what he has written. */
  reset(): void {
    this.removeFiles();
    this.place = withRow(this.original);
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
    const cropped = chosen && (await cropImageForUpload({ picture: chosen, most: largest[picture] }));
    if (!cropped) return;
    this.clearPicture(picture);
    this.change({ [picture]: cropped.path });
  }

  /** The user doesn't want his new one. */
  clearPicture(picture: Picture): void {
    const path = this.place[picture];
    if (isLocalPath(path)) void this.services.device.files.remove(path);
    this.bringBack(picture);
  }

  /** A new point keeps the address that the user has written. */
  async pickLocation(): Promise<void> {
    const { hasPosition, place } = this;
    if (!hasPosition && !(await this.mayLocate())) return showToast(t('placeEnableLocation'));
    // A new one is where its user is, who may have come there only now.
    const start = hasPosition ? { latCode: place.lat, lngCode: place.lng } : {};
    const chosen = await openNamedRoute('/other_common_map_choose', start);
    if (!chosen?.latitude || !chosen.longitude) return;
    const { latitude: lat, longitude: lng, name, address } = chosen;
    const found = address || name;
    const { locationAddress } = this.place;
    // A search that fails has nothing new to say of the same point.
    if (!found && lat === this.place.lat && lng === this.place.lng) return;
    const isWritten = locationAddress !== '' && locationAddress !== this.foundAddress;
    this.change({ lat, lng, locationAddress: isWritten ? locationAddress : found });
    runInAction(() => {
      this.foundAddress = found;
      this.isAddressUnknown = !found;
    });
  }

  /**
   * Sends what was filled in once its pictures have arrived; nothing goes without them. From then on it is no
   * draft, and the phone needn't keep its pictures. False when it isn't there, or there is nothing to send.
   */
  async submit(send: (place: ApplyClubReq) => Promise<unknown>): Promise<boolean> {
    if (this.missing) showToast(t(this.missing));
    if (this.missing || !this.isChanged) return false;
    await this.action.run(async () => {
      if (!(await this.refetchOriginal())) return;
      const pictures = await this.upload().catch(this.services.reportError);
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

  /** Whatever the user hasn't changed is as the back end has it now. False when that can't be asked. */
  private async refetchOriginal(): Promise<boolean> {
    if (!this.ask) return true;
    const latest = await this.ask();
    if (!latest) return false;
    runInAction(() => {
      const { before } = this;
      this.original = latest;
      this.catchUp(before);
    });
    return true;
  }

  /** What the user hasn't changed since `before` becomes as the back end has it. */
  private catchUp(before: JsonObject): void {
    const [mine, now, latest] = [this.json, this.before, withRow(this.original)];
    for (const field of Object.keys(this.original) as (keyof Fields)[]) {
      const isSame = (other: JsonObject) => compareStructural(other[field], before[field]);
      if (isSame(mine) && !isSame(now)) this.change({ [field]: latest[field] });
    }
  }

  private bringBack(picture: Picture): void {
    this.change({ [picture]: this.original[picture] ?? '' });
  }

  /** While the phone still asks or looks, the map can open: it goes to its user once he is found. */
  private async mayLocate(): Promise<boolean> {
    const { location } = this.services;
    if (location.position) return true;
    if (!(await explainPermission(this.services, 'nearbySpots'))) return false;
    await this.action.run(() => location.locateWithTimeout());
    return location.isRequestingPermission || location.isAllowed !== false;
  }

  /** The pictures as the back end knows them; an old one isn't sent again. Fails when one doesn't arrive. */
  private async upload(): Promise<Pick<ApplyClubReq, Picture>> {
    const { logoUrl, coverUrl } = this.place;
    const [logo, cover] = await Promise.all([this.uploadOne(logoUrl), this.uploadOne(coverUrl)]);
    return { logoUrl: logo, coverUrl: cover };
  }

  private async uploadOne(path: string): Promise<string> {
    if (!isLocalPath(path)) return '';
    const known = this.uploaded[path];
    if (known) return known;
    const file = await this.services.device.files.find(path);
    if (!file) throw new Error('A picture has left the phone');
    const object = await uploadImage(file, 'place');
    runInAction(() => {
      this.uploaded = { ...this.uploaded, [path]: object };
    });
    return object;
  }
}

function withoutEmptyRows(place: ApplyClubReq): ApplyClubReq {
  const contactExtra = place.contactExtra.filter(({ type, id }) => type.trim() || id.trim());
  return { ...place, contactExtra };
}

/** There is always a row to fill in. */
function withRow(filled: Fields): ApplyClubReq {
  const place = create(ApplyClubReqSchema, filled);
  if (place.contactExtra.length === 0) place.contactExtra.push(create(ContactExtraSchema));
  return place;
}
