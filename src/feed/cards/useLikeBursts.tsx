import { type ReactNode, useState } from 'react';
import { LikeBurst } from '@/ui_kit/motion/LikeBurst';

/** The fields of a mouse event that `burst` uses. Both React's events and native DOM events have them. */
export interface TapEvent {
  currentTarget: EventTarget | null;
  clientX: number;
  clientY: number;
}

interface Burst {
  id: number;
  x: number;
  y: number;
}

/**
 * `burst` shows a heart animation where the user tapped. Render `hearts` in a positioned element that has the
 * attribute `data-card`.
 */
export function useLikeBursts(): { hearts: ReactNode[]; burst: (event: TapEvent) => void } {
  const [bursts, setBursts] = useState<readonly Burst[]>([]);
  const burst = ({ currentTarget, clientX, clientY }: TapEvent) => {
    const card = (currentTarget as Element).closest('[data-card]')!.getBoundingClientRect();
    const id = performance.now();
    setBursts((others) => [...others, { id, x: clientX - card.left, y: clientY - card.top }]);
  };
  const removeBurst = (id: number) => setBursts((others) => others.filter((other) => other.id !== id));
  const hearts = bursts.map(({ id, x, y }) => (
    <LikeBurst key={id} x={x} y={y} onFinished={() => removeBurst(id)} />
  ));
  return { hearts, burst };
}
