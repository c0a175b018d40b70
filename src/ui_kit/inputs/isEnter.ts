import type { KeyboardEvent } from 'react';

/** The `keyCode` of a key that the input method handles, for example Enter to complete a Chinese word. */
const HANDLED_BY_INPUT_METHOD = 229;

/**
 * Whether the user pressed Enter to submit the field. `isComposing` doesn't help: phone keyboards compose
 * each word until the next space, which means that it is usually true when the user submits the field.
 */
export const isEnter = ({ key, keyCode }: KeyboardEvent): boolean =>
  key === 'Enter' && keyCode !== HANDLED_BY_INPUT_METHOD;
