/** Pages that open from a chat. `useOpenChat` prefetches their code, so that they also open offline. */
export const chatScreens = {
  snap: () => import('../snap/SnapViewer'),
  settings: () => import('../settings/ChatSettingsPage'),
};
