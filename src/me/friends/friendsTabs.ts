/** The tabs of the page with followed people and followers, as values of the route's `pageIndex`. */
export const friendsTabs = { following: 0, followers: 1 } as const;
