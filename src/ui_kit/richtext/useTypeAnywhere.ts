import { useEffect } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';
import type { RichInputState } from './RichInputState';

/**
 * Focuses the input when the user starts to type or paste, unless another page is on top or another field has
 * the focus.
 */
export function useTypeAnywhere(input: RichInputState): void {
  const layer = useLayer();
  useEffect(() => {
    const focusOnTyping = ({ key, target, altKey, ctrlKey, metaKey }: KeyboardEvent) => {
      const isCommand = altKey || ctrlKey || metaKey;
      // Leave out the space bar, because it presses the focused button.
      const isText = isCommand ? key === 'v' : key.length === 1 && key !== ' ';
      const isInField = (target as Element).matches('input, textarea, [contenteditable]');
      if (isText && !isInField && navigator.top === layer) input.focus();
    };
    addEventListener('keydown', focusOnTyping);
    return () => removeEventListener('keydown', focusOnTyping);
  }, [input, layer]);
}
