import { createMediaUrl } from '../mediaFile';

/**
 * Plays a sound file until it ends or `signal` is aborted. Rejects if the file is damaged or the phone doesn't
 * support its format.
 */
export async function playSound(file: Blob, signal: AbortSignal): Promise<void> {
  const { url } = await createMediaUrl(file);
  const audio = new Audio(url);
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const ended = new Promise<unknown>((resolve) => {
    signal.addEventListener('abort', resolve, options);
    // End the playback when the phone pauses it, for example during a call or when the headset is unplugged.
    audio.onpause = resolve;
    audio.onended = resolve;
    audio.onerror = resolve;
    const stopForVideoWithSound = ({ target }: Event) => {
      if (!(target as HTMLMediaElement).muted) resolve(undefined);
    };
    document.addEventListener('play', stopForVideoWithSound, options);
  });
  try {
    signal.throwIfAborted();
    await audio.play();
    await ended;
  } finally {
    listening.abort();
    // Remove the source, so that the phone doesn't resume the sound after a call.
    audio.removeAttribute('src');
    audio.load();
    URL.revokeObjectURL(url);
  }
}
