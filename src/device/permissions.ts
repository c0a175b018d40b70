/** Each function resolves to whether the app has the permission, and asks the user first if necessary. */
export const permissions = {
  /** Always allowed: browsers only give a page the files that the user picks. */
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
    // A device that is missing or in use isn't a refusal. Opening it reports that error.
    return ['NotFoundError', 'NotReadableError'].includes((error as DOMException).name);
  }
}
