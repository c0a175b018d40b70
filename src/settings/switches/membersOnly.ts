/** Switches that only members may turn on. Whoever had one on when the membership ended keeps it, and may turn it off. */
export const membersOnly: ReadonlySet<string> = new Set([
  'hiddenOnline',
  'hiddenLocation',
  'preventSaveAvatarAlbum',
  'pushUnfollow',
  'StealthMode',
  'disableReadReceiptForStranger',
]);
