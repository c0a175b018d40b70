import { compareStructural, makeAutoObservable } from 'mobx';
import type { GetInfoReply } from '@/api/schema/gen/user/v1/user_pb';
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

/**
 * The fields that the user has edited but not saved. They take precedence over the server's values. The only
 * exceptions are fields of a restored draft that were changed on another device in the meantime.
 */
export class ProfileEdits {
  private changes: ProfileChanges = {};
  /**
   * The server's values from the time when the restored draft was written. They show whether a field was
   * changed on another device since. Fields that the user has edited again are left out.
   */
  private draftBase: ProfileChanges = {};

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  add(changes: ProfileChanges): void {
    this.changes = { ...this.changes, ...changes };
    const editedAgain = fieldsOf(changes);
    const others = fieldsOf(this.draftBase).filter((field) => !editedAgain.includes(field));
    this.draftBase = pickFields(this.draftBase, others);
  }

  clear(): void {
    this.changes = {};
    this.draftBase = {};
  }

  /** Adds the changes of a draft, except for fields that the user has edited since the editor was opened. */
  restore({ before = {}, ...draft }: StoredDraft): void {
    const editsSinceOpening = this.changes;
    this.changes = draft;
    this.draftBase = before;
    this.add(editsSinceOpening);
  }

  /**
   * Returns the edits, except for fields of a restored draft that were changed on another device in the
   * meantime. If the profile hasn't loaded yet, returns all edits.
   */
  changesTo(serverProfile: GetInfoReply | undefined): ProfileChanges {
    const { changes, draftBase } = this;
    const isOutdated = (field: ProfileField) =>
      serverProfile !== undefined &&
      field in draftBase &&
      !compareStructural(serverProfile[field], draftBase[field]);
    const currentFields = fieldsOf(changes).filter((field) => !isOutdated(field));
    return pickFields(changes, currentFields);
  }

  /**
   * Returns the draft to store, or undefined if it would be empty. Pictures are left out, because their files
   * are deleted when the editor closes.
   */
  toDraft(serverProfile: GetInfoReply | undefined): StoredDraft | undefined {
    const { avatar, isFace, backgroundImage, ...storable } = this.changesTo(serverProfile);
    const fields = fieldsOf(storable);
    if (fields.length === 0) return undefined;
    return { ...storable, before: pickFields(serverProfile ?? this.draftBase, fields) };
  }
}
