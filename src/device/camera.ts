export type Lens = 'back' | 'front';

/** The phone's cameras. Each stream is stopped by whoever opened it. */
export const camera = {
  /** Fails with a NotFoundError where there is none. */
  open(lens: Lens): Promise<MediaStream> {
    const facingMode = lens === 'back' ? 'environment' : 'user';
    return navigator.mediaDevices.getUserMedia({
      video: { facingMode, width: { ideal: 1920 }, height: { ideal: 1080 } },
    });
  },

  async hasSeveral(): Promise<boolean> {
    const devices = await navigator.mediaDevices.enumerateDevices();
    return devices.filter(({ kind }) => kind === 'videoinput').length > 1;
  },

  /** What the camera sees just now. */
  async takePicture(stream: MediaStream): Promise<Blob> {
    const frame = await new ImageCapture(stream.getVideoTracks()[0]!).grabFrame();
    const canvas = new OffscreenCanvas(frame.width, frame.height);
    canvas.getContext('2d')!.drawImage(frame, 0, 0);
    return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 });
  },

  stop(stream: MediaStream): void {
    for (const track of stream.getTracks()) track.stop();
  },
};
