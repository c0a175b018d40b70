let moment = 0;

/**
 * The order in which the app asked and the user acted; by the clock, both may have happened at once. Whoever asks
 * takes a moment before, so that his answer undoes nothing that came after it.
 */
export const nextMoment = () => ++moment;

/** What the phone kept from an earlier run is older than everything. */
export const KEPT = 0;
