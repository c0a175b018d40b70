import type { RichInputState } from '@/ui_kit/richtext/RichInputState';

/**
 * Whoever has real keys doesn't look for the field first: while `isOnTop`, what he types or pastes goes there. Spaces
 * press buttons.
 */
export function typeAnywhere(draft: RichInputState, isOnTop: () => boolean): () => void {
  const focus = ({ key, target, altKey, ctrlKey, metaKey }: KeyboardEvent) => {
    const isCommand = altKey || ctrlKey || metaKey;
    const isText = isCommand ? key === 'v' : key.length === 1 && key !== ' ';
    const hasField = (target as Element).matches('input, textarea, [contenteditable]');
    if (isText && !hasField && isOnTop()) draft.focus();
  };
  addEventListener('keydown', focus);
  return () => removeEventListener('keydown', focus);
}
