let time = 0;

/**
 * Returns a higher number each time. These timestamps tell whether the user changed something before or after a
 * request was sent (a logical clock). Take a timestamp before you send a request, so that the response can't
 * override later changes.
 */
export const nextTimestamp = () => ++time;

/** The timestamp of cached replies, which are older than everything else. */
export const FROM_CACHE = 0;
