/** Pages of a chat that have code of their own: it is fetched before the network can go. */
export const chatScreens = {
  snap: () => import('../snap/SnapViewer'),
  settings: () => import('../settings/ChatSettingsPage'),
};
