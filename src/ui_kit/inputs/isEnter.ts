import type { KeyboardEvent } from 'react';

/** Of a key that the input method has kept for itself: it ends a Chinese word with Enter. */
const TAKEN = 229;

/**
 * The key that sends or goes on. A phone's keyboard composes every word until a space follows it, and its Enter key
 * is meant for the field all the same: whether a word is being composed tells nothing.
 */
export const isEnter = ({ key, keyCode }: KeyboardEvent): boolean => key === 'Enter' && keyCode !== TAKEN;
