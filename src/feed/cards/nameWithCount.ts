/** "Like 22": the name of a button on which an icon and a number say it all to those who see them. */
export const nameWithCount = (name: string, count: number) => (count ? `${name} ${count}` : name);
