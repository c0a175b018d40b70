import {
  ALL_FORMATS,
  AudioSampleSink,
  AudioSampleSource,
  BlobSource,
  BufferTarget,
  CanvasSink,
  Conversion,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  type InputAudioTrack,
  type InputVideoTrack,
  Mp4OutputFormat,
  Output,
  Quality,
  VideoSampleSink,
  VideoSampleSource,
  WebMOutputFormat,
} from 'mediabunny';
import { doWork } from '../workers';
import { type CompressionPlan, lowerPlan, videoCompressionPlan } from './compressionPlan';
import { sizeFor } from './sizeFor';

/* Reads, cuts and encodes videos beside the app. */

/** Bits a second: more doesn't look better at the size that phones show. */
const PLENTY = 2_500_000;
const SOUND = 128_000;
/** Of the target, for what encoders add and for the file's own tables. */
const MARGIN = 0.92;
/**
 * In seconds. So much may lie before a video's beginning because of how it was recorded. More has been cut away: players
 * skip it, but whoever gets the file could still see it.
 */
const EARLY = 0.1;

export const tasks = {
  /** What lies between two times, in seconds. */
  async trim({ file, start, end }: { file: Blob; start: number; end: number }): Promise<Blob> {
    return copy(file, { start, end });
  },

  /** Pictures of the video at these times, each told of as soon as it is there. */
  async frames(order: { file: Blob; times: number[]; width: number }, tell: Tell): Promise<void> {
    const { file, times, width } = order;
    const track = await videoOf(open(file));
    const sink = new CanvasSink(track, {
      width: Math.min(width, await track.getDisplayWidth()),
      poolSize: 1,
    });
    const first = await track.getFirstTimestamp();
    for await (const frame of sink.canvasesAtTimestamps(times.map((time) => Math.max(time, first)))) {
      const canvas = frame?.canvas as OffscreenCanvas | undefined;
      if (canvas) tell({ frame: await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 }) });
    }
  },

  /** Below a size in bytes, or as near to it as two attempts come. */
  async compress({ file, target }: { file: Blob; target: number }, tell: Tell): Promise<Blob> {
    const isWhole = (await (await videoOf(open(file))).getFirstTimestamp()) > -EARLY;
    if (file.size <= target && isWhole) return copy(file);
    const plan = videoCompressionPlan(file.size, target);
    const first = await encode(file, target, plan, tell);
    return first.size <= target ? first : encode(file, target, lowerPlan(plan), tell);
  },
};

export type News = { share: number } | { frame: Blob };
type Tell = (news: News) => void;

doWork(
  ({ task, order }: { task: keyof typeof tasks; order: never }, tell: Tell): Promise<unknown> =>
    tasks[task](order, tell),
);

const open = (file: Blob) => new Input({ source: new BlobSource(file), formats: ALL_FORMATS });

async function videoOf(input: Input): Promise<InputVideoTrack> {
  const track = await input.getPrimaryVideoTrack();
  if (!track || !(await track.canDecode())) throw new Error('Not a video that this phone can read');
  return track;
}

const newFile = (isWebM = false) =>
  new Output({
    // Players begin before the whole file is there.
    format: isWebM ? new WebMOutputFormat() : new Mp4OutputFormat({ fastStart: 'in-memory' }),
    target: new BufferTarget(),
  });

const fileOf = (output: ReturnType<typeof newFile>) =>
  new Blob([output.target.buffer!], { type: output.format.mimeType });

/** The video as it was recorded, but without the notes in its file: phones write there where it was taken. */
async function copy(file: Blob, trim?: { start: number; end: number }): Promise<Blob> {
  const input = open(file);
  await videoOf(input);
  const output = newFile((await input.getMimeType()).includes('webm'));
  await (await Conversion.init({ input, output, trim, tags: {}, showWarnings: false })).execute();
  return fileOf(output);
}

async function encode(file: Blob, target: number, plan: CompressionPlan, tell: Tell): Promise<Blob> {
  const input = open(file);
  const track = await videoOf(input);
  const duration = await input.computeDuration();
  const room = (target * 8 * MARGIN) / duration - SOUND;
  const output = newFile();
  const video = new VideoSampleSource({
    codec: 'avc',
    quality: new Quality({ bitrate: Math.round(Math.min(PLENTY, Math.max(room, SOUND))) }),
    // The encoder scales by itself, in half the time that a canvas would take.
    onEncoderConfig: (config) => Object.assign(config, sizeFor(config, plan.side)),
  });
  output.addVideoTrack(video, { rotation: await track.getRotation() });
  const sound = await soundOf(input);
  if (sound) output.addAudioTrack(sound.source);
  await output.start();
  await Promise.all([
    encodeFrames(track, video, plan.frameRate, (time) => tell({ share: time / duration })),
    sound?.fill(),
  ]);
  await output.finalize();
  return fileOf(output);
}

async function encodeFrames(
  track: InputVideoTrack,
  video: VideoSampleSource,
  frameRate: number,
  onTime: (time: number) => void,
): Promise<void> {
  let next = Number.NEGATIVE_INFINITY;
  for await (const sample of new VideoSampleSink(track).samples(0)) {
    // A frame that comes a little early is still the one that was due.
    if (sample.timestamp >= next - 0.25 / frameRate) {
      next = Math.max(next, sample.timestamp) + 1 / frameRate;
      // It stays as the camera saw it; the file says how it is turned.
      sample.setRotation(0);
      await video.add(sample);
      onTime(sample.timestamp);
    }
    sample.close();
  }
  video.close();
}

/** Copies the sound where an MP4 can hold it, else encodes it anew. What the phone can't read is left out. */
async function soundOf(input: Input) {
  const track = await input.getPrimaryAudioTrack();
  const codec = await track?.getCodec();
  if (!track || !codec) return undefined;
  if (codec === 'aac' || codec === 'mp3' || codec === 'opus') return copied(track, codec);
  return (await track.canDecode()) ? encoded(track) : undefined;
}

function copied(track: InputAudioTrack, codec: 'aac' | 'mp3' | 'opus') {
  const source = new EncodedAudioPacketSource(codec);
  const fill = async () => {
    const decoderConfig = (await track.getDecoderConfig()) ?? undefined;
    const sink = new EncodedPacketSink(track);
    for await (const packet of sink.packets((await sink.getPacket(-EARLY)) ?? undefined))
      await source.add(packet, { decoderConfig });
    source.close();
  };
  return { source, fill };
}

function encoded(track: InputAudioTrack) {
  const source = new AudioSampleSource({ codec: 'opus', quality: new Quality({ bitrate: SOUND }) });
  const fill = async () => {
    for await (const sample of new AudioSampleSink(track).samples(0)) {
      await source.add(sample);
      sample.close();
    }
    source.close();
  };
  return { source, fill };
}
