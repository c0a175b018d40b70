/** Whether the user has tapped or typed within the last few seconds. */
export const hasJustTapped = (): boolean => globalThis.navigator?.userActivation?.isActive ?? false;
