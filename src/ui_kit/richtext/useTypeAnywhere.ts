import { useEffect } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';
import type { RichInputState } from './RichInputState';

/**
 * Whoever has real keys doesn't look for the field first: while its page is on top, what he types or pastes goes there.
 * Spaces press buttons.
 */
export function useTypeAnywhere(input: RichInputState): void {
  const layer = useLayer();
  useEffect(() => {
    const focus = ({ key, target, altKey, ctrlKey, metaKey }: KeyboardEvent) => {
      const isCommand = altKey || ctrlKey || metaKey;
      const isText = isCommand ? key === 'v' : key.length === 1 && key !== ' ';
      const hasField = (target as Element).matches('input, textarea, [contenteditable]');
      if (isText && !hasField && navigator.top === layer) input.focus();
    };
    addEventListener('keydown', focus);
    return () => removeEventListener('keydown', focus);
  }, [input, layer]);
}
