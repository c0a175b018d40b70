/** Returns the accessible name of a button that shows only an icon and a number, such as "Like 22". */
export const labelWithCount = (name: string, count: number) => (count ? `${name} ${count}` : name);
