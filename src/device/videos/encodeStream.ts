import { registerAacEncoder } from '@mediabunny/aac-encoder';
import {
  BufferTarget,
  MediaStreamAudioTrackSource,
  MediaStreamVideoTrackSource,
  Mp4OutputFormat,
  Output,
  Quality,
} from 'mediabunny';
import { sizeFor } from './sizeFor';

registerAacEncoder();

/** With this bitrate, a video of 30 seconds fits into a post without being compressed again. */
const PICTURE = { side: 720, bitrate: 2_000_000 };
const SOUND = { sampleRate: 44_100, numberOfChannels: 1 } as const;
const SOUND_BITRATE = 64_000;

/** Records the stream of a camera and its microphone as an MP4 file, which all phones can play. */
export async function encodeStream(stream: MediaStream) {
  const [picture] = stream.getVideoTracks();
  const [sound] = stream.getAudioTracks();
  const output = new Output({
    format: new Mp4OutputFormat({ fastStart: 'in-memory' }),
    target: new BufferTarget(),
  });
  const video = new MediaStreamVideoTrackSource(
    picture as MediaStreamVideoTrack,
    {
      codec: 'avc',
      quality: new Quality({ bitrate: PICTURE.bitrate }),
      // If the user rotates the phone while recording, the new frames are fitted into the old size.
      sizeChangeBehavior: 'contain',
      onEncoderConfig: (config) => Object.assign(config, sizeFor(config, PICTURE.side)),
    },
    // Use the camera's frame rate. Changing it would require a worker that the app's CSP forbids.
    { frameRate: null },
  );
  output.addVideoTrack(video);
  const failures = [video.errorPromise];
  if (sound) {
    const voice = new MediaStreamAudioTrackSource(sound as MediaStreamAudioTrack, {
      codec: 'aac',
      quality: new Quality({ bitrate: SOUND_BITRATE }),
      transform: SOUND,
    });
    output.addAudioTrack(voice);
    failures.push(voice.errorPromise);
  }
  const failure = Promise.race(failures);
  // The encoder can fail before `finish` is called. Don't report this as an unhandled rejection.
  failure.catch(() => {});
  await output.start();
  return {
    async finish(): Promise<Blob> {
      await Promise.race([output.finalize(), failure]);
      return new Blob([output.target.buffer!], { type: 'video/mp4' });
    },
    discard: () => void output.cancel(),
  };
}
