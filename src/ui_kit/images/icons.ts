/** The texts of all icons by their names: the build puts them in here. */
declare const ICONS: Readonly<Record<string, string>>;

export const icons = ICONS;
