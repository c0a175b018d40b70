import {
  ALL_FORMATS,
  AudioSampleSink,
  AudioSampleSource,
  type AudioSource,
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
import { handleTasks } from '../workers';
import { type CompressionPlan, lowerPlan, videoCompressionPlan } from './compressionPlan';
import { sizeFor } from './sizeFor';

// Reads, trims and compresses videos in a worker. Each task has a worker of its own, which is terminated
// afterwards, so the functions below don't release what they open.

/** A higher bitrate wouldn't look better on a phone. */
const MAX_VIDEO_BITRATE = 2_500_000;
const MIN_VIDEO_BITRATE = 128_000;
const SOUND_BITRATE = 128_000;
/**
 * The fraction of the target size to aim for. Encoders often exceed their bitrate, and the container format
 * takes some space.
 */
const USABLE_SHARE = 0.92;
/**
 * A trimmed video may still contain the frames before its start, although players skip them. If they last
 * longer than this, the video is re-encoded, so that recipients can't recover what the user has cut off.
 * Untrimmed videos can also have a few such frames.
 */
const MAX_LEAD_SECONDS = 0.1;

export const tasks = {
  /** Cuts out the part between `start` and `end`, in seconds. */
  async trim({ file, start, end }: { file: Blob; start: number; end: number }): Promise<Blob> {
    return copy(file, { start, end });
  },

  /** Decodes the frames at `times`, and sends each frame as an update as soon as it is ready. */
  async frames(input: { file: Blob; times: number[]; width: number }, sendUpdate: SendUpdate): Promise<void> {
    const { file, times, width } = input;
    const track = await videoOf(open(file));
    const sink = new CanvasSink(track, {
      width: Math.min(width, await track.getDisplayWidth()),
      poolSize: 1,
    });
    const first = await track.getFirstTimestamp();
    for await (const frame of sink.canvasesAtTimestamps(times.map((time) => Math.max(time, first)))) {
      const canvas = frame?.canvas as OffscreenCanvas | undefined;
      if (canvas) sendUpdate({ frame: await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 }) });
    }
  },

  /**
   * Compresses a video to at most `target` bytes, if two attempts are enough. Otherwise, the result is
   * larger.
   */
  async compress({ file, target }: { file: Blob; target: number }, sendUpdate: SendUpdate): Promise<Blob> {
    const track = await videoOf(open(file));
    const hasHiddenPart = (await track.getFirstTimestamp()) <= -MAX_LEAD_SECONDS;
    if (file.size <= target && !hasHiddenPart) return copy(file);
    const plan = videoCompressionPlan(file.size, target);
    const first = await encode(file, target, plan, sendUpdate);
    return first.size <= target ? first : encode(file, target, lowerPlan(plan), sendUpdate);
  },
};

/** The progress from 0 to 1, or a decoded frame. */
export type VideoUpdate = { progress: number } | { frame: Blob };
type SendUpdate = (update: VideoUpdate) => void;

handleTasks(
  ({ task, input }: { task: keyof typeof tasks; input: never }, sendUpdate: SendUpdate): Promise<unknown> =>
    tasks[task](input, sendUpdate),
);

const open = (file: Blob) => new Input({ source: new BlobSource(file), formats: ALL_FORMATS });

async function videoOf(input: Input): Promise<InputVideoTrack> {
  const track = await input.getPrimaryVideoTrack();
  if (!track || !(await track.canDecode())) throw new Error('Not a video that this phone can read');
  return track;
}

/** Creates an empty MP4 or WebM file in memory. */
const createOutput = (isWebM = false) =>
  new Output({
    // Lets players start before the whole file is loaded.
    format: isWebM ? new WebMOutputFormat() : new Mp4OutputFormat({ fastStart: 'in-memory' }),
    target: new BufferTarget(),
  });

const fileOf = (output: ReturnType<typeof createOutput>) =>
  new Blob([output.target.buffer!], { type: output.format.mimeType });

/**
 * Copies a video without re-encoding it. Removes its metadata, which can contain the place where the video
 * was recorded.
 */
async function copy(file: Blob, trim?: { start: number; end: number }): Promise<Blob> {
  const input = open(file);
  await videoOf(input);
  const output = createOutput((await input.getMimeType()).includes('webm'));
  await (await Conversion.init({ input, output, trim, tags: {}, showWarnings: false })).execute();
  return fileOf(output);
}

async function encode(
  file: Blob,
  target: number,
  plan: CompressionPlan,
  sendUpdate: SendUpdate,
): Promise<Blob> {
  const input = open(file);
  const track = await videoOf(input);
  const duration = await input.computeDuration();
  const availableBitrate = (target * 8 * USABLE_SHARE) / duration - SOUND_BITRATE;
  const bitrate = Math.min(MAX_VIDEO_BITRATE, Math.max(availableBitrate, MIN_VIDEO_BITRATE));
  const output = createOutput();
  const video = new VideoSampleSource({
    codec: 'avc',
    quality: new Quality({ bitrate: Math.round(bitrate) }),
    // Let the encoder scale the frames. A canvas would take twice as long.
    onEncoderConfig: (config) => Object.assign(config, sizeFor(config, plan.side)),
  });
  output.addVideoTrack(video, { rotation: await track.getRotation() });
  const sound = await soundOf(input);
  if (sound) output.addAudioTrack(sound.source);
  await output.start();
  await Promise.all([
    encodeFrames(track, video, plan.frameRate, (time) => sendUpdate({ progress: time / duration })),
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
  let nextFrameTime = Number.NEGATIVE_INFINITY;
  // Start at 0, because frames with a negative time were cut off.
  for await (const sample of new VideoSampleSink(track).samples(0)) {
    // Skip frames that exceed the frame rate, with a tolerance of a quarter of a frame.
    if (sample.timestamp >= nextFrameTime - 0.25 / frameRate) {
      nextFrameTime = Math.max(nextFrameTime, sample.timestamp) + 1 / frameRate;
      // Don't rotate the frames. The output file tells players how to rotate them.
      sample.setRotation(0);
      await video.add(sample);
      onTime(sample.timestamp);
    }
    sample.close();
  }
  video.close();
}

/** The sound of a video. Add `source` to the output before it starts, and then call `fill` to write the sound. */
interface Sound {
  source: AudioSource;
  fill(): Promise<void>;
}

/**
 * Copies the audio track if MP4 supports its format, or re-encodes it. Resolves to undefined if the phone
 * can't decode the audio.
 */
async function soundOf(input: Input): Promise<Sound | undefined> {
  const track = await input.getPrimaryAudioTrack();
  const codec = await track?.getCodec();
  if (!track || !codec) return undefined;
  if (codec === 'aac' || codec === 'mp3' || codec === 'opus') return copySound(track, codec);
  return (await track.canDecode()) ? encodeSound(track) : undefined;
}

function copySound(track: InputAudioTrack, codec: 'aac' | 'mp3' | 'opus'): Sound {
  const source = new EncodedAudioPacketSource(codec);
  const fill = async () => {
    const decoderConfig = (await track.getDecoderConfig()) ?? undefined;
    const sink = new EncodedPacketSink(track);
    // Also copy the packets just before the start, because decoders need them to begin cleanly.
    const firstPacket = await sink.getPacket(-MAX_LEAD_SECONDS);
    for await (const packet of sink.packets(firstPacket ?? undefined))
      await source.add(packet, { decoderConfig });
    source.close();
  };
  return { source, fill };
}

function encodeSound(track: InputAudioTrack): Sound {
  const source = new AudioSampleSource({ codec: 'opus', quality: new Quality({ bitrate: SOUND_BITRATE }) });
  const fill = async () => {
    for await (const sample of new AudioSampleSink(track).samples(0)) {
      await source.add(sample);
      sample.close();
    }
    source.close();
  };
  return { source, fill };
}
