import { registerAacEncoder } from '@mediabunny/aac-encoder';
import { BufferTarget, MediaStreamAudioTrackSource, Mp4OutputFormat, Output, Quality } from 'mediabunny';

// Add an AAC encoder, because some browsers have none. AAC is the format that phones play most reliably.
registerAacEncoder();

/** Enough for speech, and fast to send: 2 kB per second. */
const SPEECH = { sampleRate: 8000, numberOfChannels: 1 } as const;
const BITS_PER_SECOND = 16_000;
const START_TIMEOUT_MS = 3000;

/**
 * Records the microphone as an M4A file. Rejects with a DOMException if the browser can't read the
 * microphone.
 */
export async function encodeVoice(track: MediaStreamTrack) {
  const output = new Output({
    format: new Mp4OutputFormat({ fastStart: 'in-memory' }),
    target: new BufferTarget(),
  });
  const quality = new Quality({ bitrate: BITS_PER_SECOND });
  output.addAudioTrack(
    new MediaStreamAudioTrackSource(track as MediaStreamAudioTrack, {
      codec: 'aac',
      quality,
      transform: SPEECH,
    }),
  );
  // Give up after a timeout, because Firefox never starts to record on a device without a loudspeaker.
  await Promise.race([output.start(), rejectAfterTimeout()]);
  return {
    async finish(): Promise<Blob> {
      await output.finalize();
      return new Blob([output.target.buffer!], { type: 'audio/mp4' });
    },
    discard: () => void output.cancel(),
  };
}

const rejectAfterTimeout = () =>
  new Promise<never>((_resolve, reject) => {
    const error = new DOMException('The recording did not start', 'NotReadableError');
    setTimeout(reject, START_TIMEOUT_MS, error);
  });
