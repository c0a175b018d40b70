import { makeAutoObservable } from 'mobx';

/** A press that lasts longer than this is no longer a tap. */
const MAX_TAP_MS = 300;
/** How much longer than `MAX_TAP_MS` the user must hold the button until the recording starts. */
const RECORDING_DELAY_MS = 200;
export const MAX_VIDEO_MS = 30_000;

interface ShutterCallbacks {
  onTap: () => void;
  onRecordingStart: () => void;
  onRecordingEnd: () => void;
}

/** The shutter button. A tap takes a photo, and holding the button records a video. */
export class Shutter {
  /** "held" means that the press is too long for a tap, but the recording hasn't started yet. */
  private state: 'released' | 'pressed' | 'held' | 'recording' = 'released';
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly allowVideo: boolean,
    private readonly callbacks: ShutterCallbacks,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isPressed(): boolean {
    return this.state !== 'released';
  }

  get isRecording(): boolean {
    return this.state === 'recording';
  }

  press(): void {
    this.state = 'pressed';
    if (this.allowVideo) this.timer = setTimeout(this.hold, MAX_TAP_MS);
  }

  release(): void {
    const { state } = this;
    this.reset();
    if (state === 'pressed') this.callbacks.onTap();
    if (state === 'recording') this.callbacks.onRecordingEnd();
  }

  /** Ends the press without a photo or video. */
  reset(): void {
    clearTimeout(this.timer);
    this.state = 'released';
  }

  private hold(): void {
    this.state = 'held';
    this.timer = setTimeout(this.startRecording, RECORDING_DELAY_MS);
  }

  private startRecording(): void {
    this.state = 'recording';
    this.timer = setTimeout(this.release, MAX_VIDEO_MS);
    // Call this last, because it resets the shutter if the recording can't start.
    this.callbacks.onRecordingStart();
  }
}
