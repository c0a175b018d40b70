import { type MouseEvent, type ReactNode, useState } from 'react';
import { LikeBurst } from '@/ui_kit/motion/LikeBurst';

interface Burst {
  id: number;
  x: number;
  y: number;
}

/** Hearts that burst above the finger. They lie in the card, which must be the nearest positioned element. */
export function useLikeBursts(): { hearts: ReactNode[]; burst: (event: MouseEvent) => void } {
  const [bursts, setBursts] = useState<readonly Burst[]>([]);
  const burst = ({ currentTarget, clientX, clientY }: MouseEvent) => {
    const card = currentTarget.closest('[data-card]')!.getBoundingClientRect();
    const id = performance.now();
    setBursts((others) => [...others, { id, x: clientX - card.left, y: clientY - card.top }]);
  };
  const end = (id: number) => setBursts((others) => others.filter((other) => other.id !== id));
  const hearts = bursts.map(({ id, x, y }) => <LikeBurst key={id} x={x} y={y} onFinished={() => end(id)} />);
  return { hearts, burst };
}
