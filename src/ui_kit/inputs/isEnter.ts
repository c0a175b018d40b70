import type { KeyboardEvent } from 'react';

/** The `keyCode` of a key that the input method handles, for example Enter to complete a Chinese word. */
const HANDLED_BY_INPUT_METHOD = 229;

/**
 * Whether the user pressed Enter to submit the field. Don't check `isComposing`, which is usually true on
 * phones because their keyboards compose every word.
 */
export const isEnter = ({ key, keyCode }: KeyboardEvent): boolean =>
  key === 'Enter' && keyCode !== HANDLED_BY_INPUT_METHOD;
