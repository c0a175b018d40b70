/** The tabs of the page with followed people and followers, as the route's `pageIndex` numbers them. */
export const friendsTabs = { following: 0, followers: 1 } as const;
