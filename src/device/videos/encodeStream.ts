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

/** Half a minute then fits into a post as it is. */
const PICTURE = { side: 720, bitrate: 2_000_000 };
const SOUND = { sampleRate: 44_100, numberOfChannels: 1 } as const;
const SOUND_BITRATE = 64_000;

/** Turns what a camera and its microphone take into a plain MP4, which all phones play. */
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
      // Whoever turns the phone while recording keeps what he has.
      sizeChangeBehavior: 'contain',
      onEncoderConfig: (config) => Object.assign(config, sizeFor(config, PICTURE.side)),
    },
    // As the camera gives them: to keep a pace, the encoder would need a worker that the app's policy forbids.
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
  // It may come before anybody waits for the end.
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
