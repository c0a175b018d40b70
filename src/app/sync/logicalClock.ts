let time = 0;

/**
 * Returns the next timestamp of a logical clock, which orders requests and user actions. Take a timestamp
 * before you send a request, so that the response can't override later changes.
 */
export const nextTimestamp = () => ++time;

/** The timestamp of cached replies, which are older than everything else. */
export const FROM_CACHE = 0;
