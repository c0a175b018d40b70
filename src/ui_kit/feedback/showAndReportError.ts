import type { ReportError } from '@/app/phone/reportErrors';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from './overlay';

/** Shows `text` in a toast, or that the phone is full, and reports the error to the developers. */
export function showAndReportError(
  error: unknown,
  reportError: ReportError,
  text: TextKey = 'errorOccurred',
): void {
  showToast(t((error as Error).name === 'QuotaExceededError' ? 'phoneFull' : text));
  reportError(error);
}
