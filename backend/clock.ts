/** Returns milliseconds since 1970. Injected, so that tests can change the time. */
export type Clock = () => number;

export const second = 1000;
export const minute = 60 * second;
export const hour = 60 * minute;
export const day = 24 * hour;
