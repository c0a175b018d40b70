/** Switches that only members may turn on, and that end with the membership. */
export const membersOnly: ReadonlySet<string> = new Set([
  'hiddenOnline',
  'hiddenLocation',
  'preventSaveAvatarAlbum',
  'pushUnfollow',
  'StealthMode',
  'disableReadReceiptForStranger',
]);
