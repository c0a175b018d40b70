import { mediaAddress } from '../mediaFile';

export interface PlayingSound {
  /** Resolves when it has come to its end, or was stopped. */
  readonly ended: Promise<void>;
  stop(): void;
}

/** Plays a sound file. Fails when it is damaged, or of a kind that the phone can't play. */
export async function playSound(file: Blob): Promise<PlayingSound> {
  const { address } = await mediaAddress(file);
  const audio = new Audio(address);
  let finish = () => {};
  const ended = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const listening = new AbortController();
  const stop = () => {
    listening.abort();
    // What the phone has stopped for a call it would play again after it.
    audio.removeAttribute('src');
    audio.load();
    URL.revokeObjectURL(address);
    finish();
  };
  // The phone stops it, too: for a call, or when a headset is pulled out.
  audio.onpause = stop;
  audio.onended = stop;
  audio.onerror = stop;
  // A video that begins is heard alone.
  const onVideo = ({ target }: Event) => !(target as HTMLMediaElement).muted && stop();
  document.addEventListener('play', onVideo, { capture: true, signal: listening.signal });
  try {
    await audio.play();
  } catch (error) {
    stop();
    throw error;
  }
  return { ended, stop };
}
