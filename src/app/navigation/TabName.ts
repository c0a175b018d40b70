/**
 * Limits tab names to these five, so a misspelled one in `guides` doesn't compile.
 */
export type TabName = 'map' | 'near' | 'post' | 'chat' | 'me';
