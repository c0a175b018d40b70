/*
 * Uploads a form's pictures and then passes the complete request to the `send` function of the
 * caller, all within one run of `ButtonWork`.
 */
import type { ApplyClubReq } from '@/api/schema/gen/club/v1/club_pb';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { PlaceForm } from './PlaceForm';

/** Sends a form once its pictures have arrived; nothing goes without them. */
export class PlaceWork {
  private readonly work: ButtonWork;

  constructor(private readonly services: Pick<Services, 'reportError'>) {
    this.work = new ButtonWork(services.reportError);
  }

  send(form: PlaceForm, send: (place: ApplyClubReq) => Promise<void>): Promise<void> {
    return this.work.run(async () => {
      const pictures = await form.upload().catch(this.services.reportError);
      // The pictures are spread last, so that their server paths replace the phone's local paths
      // in `form.filled`.
      if (pictures) await send({ ...form.filled, ...pictures });
      else showToast(t('submitFailed'));
    });
  }
}
