/** Returns an accessible label such as "Like 22" for a button that shows only an icon and a number. */
export const labelWithCount = (name: string, count: number) => (count ? `${name} ${count}` : name);
