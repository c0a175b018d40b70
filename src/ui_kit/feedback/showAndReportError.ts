import type { ReportError } from '@/app/phone/reportErrors';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from './overlay';

/** Tells the user and the developers what nobody expected. A phone without room is the user's to mend. */
export function showAndReportError(
  error: unknown,
  reportError: ReportError,
  text: TextKey = 'errorOccurred',
): void {
  showToast(t((error as Error).name === 'QuotaExceededError' ? 'phoneFull' : text));
  reportError(error);
}
