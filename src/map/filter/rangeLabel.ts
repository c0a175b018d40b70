/*
 * Turns a range into a short label that leaves out a bound equal to its limit.
 */
import { t } from '@/app/texts/texts';
import type { Limits } from './criteria';

/** Describes a selected range, such as "≥150cm". */
export function rangeLabel([low, high]: Limits, [min, max]: Limits, unit: string): string {
  if (low === min && high === max) return t('noLimit');
  // Comes before the one-sided cases, so that 120 to 120 reads "120cm" rather than "≤120cm".
  if (low === high) return `${low}${unit}`;
  if (low === min) return `≤${high}${unit}`;
  if (high === max) return `≥${low}${unit}`;
  return `${low}~${high}${unit}`;
}
