import { Code, ConnectError } from '@connectrpc/connect';
import type { ReportError } from '@/app/phone/reportErrors';
import { type TextKey, t } from '@/app/texts/texts';
import { isTemporaryFailure } from '@/device/http';
import { showToast } from './overlay';

/**
 * Reports an error to the developers and shows `text` in a toast. If the phone's storage is full, the toast
 * says so instead. Ignores requests that were canceled by a logout.
 */
export function showAndReportError(
  error: unknown,
  reportError: ReportError,
  text: TextKey = isTemporaryFailure(error) ? 'serviceUnavailable' : 'errorOccurred',
): void {
  if (error instanceof ConnectError && error.code === Code.Canceled) return;
  showToast(t((error as Error).name === 'QuotaExceededError' ? 'phoneFull' : text));
  reportError(error);
}
