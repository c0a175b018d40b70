/** The route's `pageIndex` for each tab of the page with followed people and followers. */
export const friendsTabs = { following: 0, followers: 1 } as const;
