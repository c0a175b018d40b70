import { t } from '@/app/texts/texts';

export type Range = readonly [low: number, high: number];

/** What a range asks for, such as "≥150cm". */
export function rangeLabel([low, high]: Range, [least, most]: Range, unit: string): string {
  if (low === least && high === most) return t('noLimit');
  if (low === high) return `${low}${unit}`;
  if (low === least) return `≤${high}${unit}`;
  if (high === most) return `≥${low}${unit}`;
  return `${low}~${high}${unit}`;
}
