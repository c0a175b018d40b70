/** What somebody has said who was asked for his private album. */
export const AlbumAnswer = { none: 0, agreed: 1, ignored: 2 } as const;
