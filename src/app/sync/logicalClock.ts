let time = 0;

/**
 * A logical clock: the order in which the app asked and the user acted; by the phone's, both may have happened at
 * once. Whoever asks takes a timestamp before, so that a stale answer undoes nothing that came after it.
 */
export const nextTimestamp = () => ++time;

/** What the phone kept from an earlier run is older than everything. */
export const FROM_CACHE = 0;
