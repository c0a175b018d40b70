/** The album owner's answer to a request to see the private album. */
export const AlbumAnswer = { none: 0, agreed: 1, ignored: 2 } as const;
