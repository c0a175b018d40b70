/** Between a Chinese character and the "#" or "@" before it a line may break: then the sign stands there alone. */
export const keepSigns = (text: string) => text.replace(/[#@](?=\S)/g, '$&\u2060');
