/** Pages that the user can open from a chat, even offline, because `useOpenChat` prefetches their code. */
export const chatScreens = {
  snap: () => import('../snap/SnapViewer'),
  settings: () => import('../settings/ChatSettingsPage'),
};
