/** Identifies a photo by its file name: each reply signs its address again. */
export const photoKey = (address: string) => address.split('?', 1)[0]!.split('/').at(-1)!;
