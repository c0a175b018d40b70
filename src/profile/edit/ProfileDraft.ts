import { create, equals } from '@bufbuild/protobuf';
import { compareStructural, makeAutoObservable } from 'mobx';
import { type GetInfoReply, GetInfoReplySchema } from '@/api/schema/gen/user/v1/user_pb';
import type { ProfileChanges } from '@/app/sync/mutations';

type ProfileField = keyof ProfileChanges;

/** Unsaved changes that the phone stores until the user's next visit to the editor. */
export interface StoredDraft extends ProfileChanges {
  /** The values that the server had for the edited fields when the draft was written. */
  before?: ProfileChanges;
}

export const fieldsOf = (changes: ProfileChanges) => Object.keys(changes) as ProfileField[];

export const pickFields = (profile: ProfileChanges, fields: readonly ProfileField[]): ProfileChanges =>
  Object.fromEntries(fields.map((field) => [field, profile[field]]));

/** The user's profile while they edit it: the server's profile together with the unsaved edits. */
export class ProfileDraft {
  /** Undefined until the profile has loaded. */
  serverProfile?: GetInfoReply = undefined;
  /** The fields that the user has edited but not saved, including those of a restored draft. */
  private edits: ProfileChanges = {};
  /**
   * The server's values from the time when the restored draft was written. They show whether a field was
   * changed on another device since. Fields that the user has edited again are left out.
   */
  private base: ProfileChanges = {};

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  /** The profile to show. Undefined until the profile has loaded. */
  get profile(): GetInfoReply | undefined {
    const { serverProfile, changes } = this;
    return serverProfile && create(GetInfoReplySchema, { ...serverProfile, ...changes });
  }

  /**
   * The edits to save. Leaves out fields of a restored draft that were changed on another device in the
   * meantime: for these, the server's value wins.
   */
  get changes(): ProfileChanges {
    const { serverProfile, edits, base } = this;
    const isOutdated = (field: ProfileField) =>
      serverProfile !== undefined && field in base && !compareStructural(serverProfile[field], base[field]);
    const currentFields = fieldsOf(edits).filter((field) => !isOutdated(field));
    return pickFields(edits, currentFields);
  }

  /** False if the user has reset all edited fields to their saved values. */
  get hasChanges(): boolean {
    const { serverProfile, profile } = this;
    if (!serverProfile || !profile) return false;
    return !equals(GetInfoReplySchema, serverProfile, profile);
  }

  /**
   * The draft to store on the phone, or undefined if there is nothing to store. Pictures are left out, because
   * their files are deleted when the editor closes.
   */
  get snapshot(): StoredDraft | undefined {
    const { serverProfile, changes, hasChanges, base } = this;
    if (serverProfile && !hasChanges) return undefined;
    const { avatar, isFace, backgroundImage, ...storable } = changes;
    const fields = fieldsOf(storable);
    if (fields.length === 0) return undefined;
    return { ...storable, before: pickFields(serverProfile ?? base, fields) };
  }

  setServerProfile(profile: GetInfoReply): void {
    this.serverProfile = profile;
  }

  edit(changes: ProfileChanges): void {
    this.edits = { ...this.edits, ...changes };
    const editedAgain = fieldsOf(changes);
    const others = fieldsOf(this.base).filter((field) => !editedAgain.includes(field));
    this.base = pickFields(this.base, others);
  }

  /** Adds the changes of a stored draft, except for fields that the user has edited in the meantime. */
  restore({ before = {}, ...storedEdits }: StoredDraft): void {
    const newerEdits = this.edits;
    this.edits = storedEdits;
    this.base = before;
    this.edit(newerEdits);
  }

  discardEdits(): void {
    this.edits = {};
    this.base = {};
  }
}
