/** Asks the user, in the phone's own words, what the app may use. Each answers whether it may. */
export const permissions = {
  /** Browsers show only the files that the user chooses, and need no permission for that. */
  album: async () => true,
  camera: () => mayUse('camera', { video: true }),
  microphone: () => mayUse('microphone', { audio: true }),
};

async function mayUse(name: string, devices: MediaStreamConstraints): Promise<boolean> {
  const { state } = await navigator.permissions.query({ name: name as PermissionName });
  if (state !== 'prompt') return state === 'granted';
  try {
    const stream = await navigator.mediaDevices.getUserMedia(devices);
    for (const track of stream.getTracks()) track.stop();
    return true;
  } catch (error) {
    // A phone without a camera, or one that another app uses, forbids nothing: whoever opens the camera says so.
    return ['NotFoundError', 'NotReadableError'].includes((error as DOMException).name);
  }
}
