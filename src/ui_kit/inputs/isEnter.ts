import type { KeyboardEvent } from 'react';

/** The `keyCode` of a key that only the input method uses, for example Enter to complete a Chinese word. */
const USED_BY_INPUT_METHOD = 229;

/**
 * Whether the user pressed Enter to submit the field. `isComposing` can't tell: phone keyboards compose every word
 * until the next space, so that it is usually true when the user presses Enter to submit.
 */
export const isEnter = ({ key, keyCode }: KeyboardEvent): boolean =>
  key === 'Enter' && keyCode !== USED_BY_INPUT_METHOD;
