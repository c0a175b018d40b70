import type { ReportError } from '@/app/phone/reportErrors';
import { type TextKey, t } from '@/app/texts/texts';
import { showToast } from './overlay';

/** Reports an error to the developers. Shows `text` in a toast, or that the phone's storage is full. */
export function showAndReportError(
  error: unknown,
  reportError: ReportError,
  text: TextKey = 'errorOccurred',
): void {
  showToast(t((error as Error).name === 'QuotaExceededError' ? 'phoneFull' : text));
  reportError(error);
}
