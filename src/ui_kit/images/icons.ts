/** The SVG sources of all icons, by name. The build inserts them. */
declare const ICONS: Readonly<Record<string, string>>;

export const icons = ICONS;
