/** Each function asks the user for a permission if necessary, and resolves to whether the app has it. */
export const permissions = {
  /**
   * Browsers need no permission to open the album, because a page only gets the files that the user picks.
   */
  album: async () => true,
  camera: () => requestAccess('camera', { video: true }),
  microphone: () => requestAccess('microphone', { audio: true }),
};

async function requestAccess(name: string, devices: MediaStreamConstraints): Promise<boolean> {
  const { state } = await navigator.permissions.query({ name: name as PermissionName });
  if (state !== 'prompt') return state === 'granted';
  try {
    const stream = await navigator.mediaDevices.getUserMedia(devices);
    for (const track of stream.getTracks()) track.stop();
    return true;
  } catch (error) {
    // These errors mean that the device is missing or busy, not that the user has refused. Callers get the
    // same error when they open the device.
    return ['NotFoundError', 'NotReadableError'].includes((error as DOMException).name);
  }
}
