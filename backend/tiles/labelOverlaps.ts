import { type Label, textWidth } from './drawLabel';
import type { Point } from './streets';

type UncoloredLabel = Omit<Label, 'color'>;

/**
 * Adds a margin around the name of a city. Otherwise, the name of a quarter directly below would look like a
 * part of the city's name.
 */
export const withMargin = <Name extends UncoloredLabel>(name: Name): Name => ({
  ...name,
  size: 2 * name.size,
});

/** Removes labels that would overlap others. */
export const withoutOverlaps = <Name extends UncoloredLabel>(
  names: Name[],
  others: UncoloredLabel[],
): Name[] => names.filter((name) => !others.some((other) => touches(name, other)));

function touches(one: UncoloredLabel, other: UncoloredLabel): boolean {
  const reach = (one.size + other.size) / 2 + 4;
  const points = pointsOf(other);
  return pointsOf(one).some(({ x, y }) =>
    points.some((point) => Math.hypot(point.x - x, point.y - y) < reach),
  );
}

/** Some points along the center line of a label. */
export function pointsOf({ text, size, rotation = 0, x, y }: UncoloredLabel): Point[] {
  const half = textWidth(text, size) / 2;
  const angle = (rotation * Math.PI) / 180;
  return [-1, -0.5, 0, 0.5, 1].map((part) => ({
    x: x + Math.cos(angle) * half * part,
    y: y + Math.sin(angle) * half * part,
  }));
}
