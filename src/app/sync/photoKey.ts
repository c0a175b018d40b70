/** What stays the same of a photo's address: it is signed anew for every answer. */
export const photoKey = (address: string) => address.split('?', 1)[0]!.split('/').at(-1)!;
