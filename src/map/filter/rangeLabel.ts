import { t } from '@/app/texts/texts';

export type Range = readonly [low: number, high: number];

/** Describes a selected range, such as "≥150cm". */
export function rangeLabel([low, high]: Range, [min, max]: Range, unit: string): string {
  if (low === min && high === max) return t('noLimit');
  if (low === high) return `${low}${unit}`;
  if (low === min) return `≤${high}${unit}`;
  if (high === max) return `≥${low}${unit}`;
  return `${low}~${high}${unit}`;
}
