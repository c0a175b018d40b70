import type { ReportError } from '@/app/phone/reportErrors';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from './overlay';

/**
 * Shows an unexpected error in a toast, and reports it to the developers. `text` is shown unless the phone is full.
 */
export function showAndReportError(
  error: unknown,
  reportError: ReportError,
  text: TextKey = 'errorOccurred',
): void {
  showToast(t((error as Error).name === 'QuotaExceededError' ? 'phoneFull' : text));
  reportError(error);
}
