import type { ReportError } from '@/app/phone/reportErrors';
import { type TextKey, t } from '@/app/texts/texts';
import { isTemporaryFailure } from '@/device/http';
import { showToast } from './overlay';

/**
 * Reports an error to the developers and shows `text` in a toast. If the phone's storage is full, the toast
 * says so instead.
 */
export function showAndReportError(
  error: unknown,
  reportError: ReportError,
  text: TextKey = isTemporaryFailure(error) ? 'serviceUnavailable' : 'errorOccurred',
): void {
  showToast(t((error as Error).name === 'QuotaExceededError' ? 'phoneFull' : text));
  reportError(error);
}
