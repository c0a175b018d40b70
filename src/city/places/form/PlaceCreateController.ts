/*
 * Connects a `PlaceForm` without an edited place to the draft storage and to the submission queue.
 */
import { makeAutoObservable } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { ApplyClubReqSchema } from '@/api/schema/gen/club/v1/club_pb';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { PlaceForm } from './PlaceForm';
import { placeDraftKey, placeSubmission } from './placeSubmission';

/** The form for a new place. The input is stored until the server has received it. */
export class PlaceCreateController implements PageController {
  readonly form: PlaceForm;

  constructor(private readonly services: Services) {
    this.form = new PlaceForm(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /**
   * The returned disposer belongs to the autosaving that starts here.
   */
  ready(): Disposer[] {
    return [this.form.autosaveAs(placeDraftKey(this.services))];
  }

  /**
   * The callback runs after the required fields are checked and the pictures uploaded. If it
   * resolves to a falsy value, `isSent` stays false and the draft survives.
   */
  async submit(): Promise<void> {
    await this.form.submit((place) =>
      submissionsOf(this.services).submit(placeSubmission, messageToJsonMap(ApplyClubReqSchema, place)),
    );
  }
}
