import { createMediaUrl } from '../mediaFile';

export interface PlayingSound {
  /** Resolves when the sound has finished or was stopped. */
  readonly ended: Promise<void>;
  stop(): void;
}

/** Plays a sound file. Rejects if the file is damaged or the phone doesn't support its format. */
export async function playSound(file: Blob): Promise<PlayingSound> {
  const { url } = await createMediaUrl(file);
  const audio = new Audio(url);
  let finish = () => {};
  const ended = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const listening = new AbortController();
  const stop = () => {
    listening.abort();
    // Remove the source, so that the phone doesn't resume the sound after a call.
    audio.removeAttribute('src');
    audio.load();
    URL.revokeObjectURL(url);
    finish();
  };
  // End the playback when the phone pauses it, for example during a call or when the headset is unplugged.
  audio.onpause = stop;
  audio.onended = stop;
  audio.onerror = stop;
  const stopForVideoWithSound = ({ target }: Event) => {
    if (!(target as HTMLMediaElement).muted) stop();
  };
  document.addEventListener('play', stopForVideoWithSound, { capture: true, signal: listening.signal });
  try {
    await audio.play();
  } catch (error) {
    stop();
    throw error;
  }
  return { ended, stop };
}
