import { readFile } from 'node:fs/promises';
import {
  ALL_FORMATS,
  BufferSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  Input,
  Mp4OutputFormat,
  Output,
} from 'mediabunny';

/** Makes a long video by repeating a short one. */
export async function repeatVideo(path: string, times: number): Promise<Buffer> {
  const input = new Input({ source: new BufferSource(await readFile(path)), formats: ALL_FORMATS });
  const videoTrack = (await input.getPrimaryVideoTrack())!;
  const audioTrack = (await input.getPrimaryAudioTrack())!;
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
  const video = new EncodedVideoPacketSource('avc');
  const audio = new EncodedAudioPacketSource('aac');
  output.addVideoTrack(video);
  output.addAudioTrack(audio);
  await output.start();
  // Leave a gap between the repetitions, because the audio track can be slightly longer than the video track.
  const duration = (await input.computeDuration()) + 0.1;
  const videoConfig = (await videoTrack.getDecoderConfig())!;
  const audioConfig = (await audioTrack.getDecoderConfig())!;
  for (let repetition = 0; repetition < times; repetition++) {
    const shifted = (timestamp: number) => ({ timestamp: timestamp + repetition * duration });
    for await (const packet of new EncodedPacketSink(videoTrack).packets())
      await video.add(packet.clone(shifted(packet.timestamp)), { decoderConfig: videoConfig });
    for await (const packet of new EncodedPacketSink(audioTrack).packets())
      await audio.add(packet.clone(shifted(packet.timestamp)), { decoderConfig: audioConfig });
  }
  await output.finalize();
  return Buffer.from(output.target.buffer!);
}
