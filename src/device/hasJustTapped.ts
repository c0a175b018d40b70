/** Within the last few seconds. After a start, or when something happens by itself, nobody has. */
export const hasJustTapped = (): boolean => globalThis.navigator?.userActivation?.isActive ?? false;
