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

/** A video that plays so many times in a row, as one file: for whatever needs a long one. */
export async function repeatVideo(path: string, times: number): Promise<Buffer> {
  const input = new Input({ source: new BufferSource(await readFile(path)), formats: ALL_FORMATS });
  const [picture, sound] = [(await input.getPrimaryVideoTrack())!, (await input.getPrimaryAudioTrack())!];
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
  const video = new EncodedVideoPacketSource('avc');
  const audio = new EncodedAudioPacketSource('aac');
  output.addVideoTrack(video);
  output.addAudioTrack(audio);
  await output.start();
  // Its sound may last a little longer than its pictures.
  const duration = (await input.computeDuration()) + 0.1;
  const [pictureConfig, soundConfig] = [await picture.getDecoderConfig(), await sound.getDecoderConfig()];
  for (let time = 0; time < times; time++) {
    const later = (timestamp: number) => ({ timestamp: timestamp + time * duration });
    for await (const packet of new EncodedPacketSink(picture).packets())
      await video.add(packet.clone(later(packet.timestamp)), { decoderConfig: pictureConfig! });
    for await (const packet of new EncodedPacketSink(sound).packets())
      await audio.add(packet.clone(later(packet.timestamp)), { decoderConfig: soundConfig! });
  }
  await output.finalize();
  return Buffer.from(output.target.buffer!);
}
