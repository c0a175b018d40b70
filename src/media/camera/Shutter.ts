import { makeAutoObservable } from 'mobx';

/** A press that lasts longer than this is no longer a tap. */
const MAX_TAP_MS = 300;
/** How much longer than `MAX_TAP_MS` the user must hold the button until the recording starts. */
const RECORDING_DELAY_MS = 200;
const MAX_VIDEO_MS = 30_000;

interface ShutterCallbacks {
  onTap: () => void;
  onRecordingStart: () => void;
  onRecordingEnd: () => void;
}

/** The state of the shutter button. A tap takes a photo, and holding the button records a video. */
export class Shutter {
  isPressed = false;
  isRecording = false;
  /** True once the press is too long for a tap. */
  private isHeld = false;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly allowVideo: boolean,
    private readonly callbacks: ShutterCallbacks,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  press(): void {
    this.isPressed = true;
    if (this.allowVideo) this.timer = setTimeout(this.hold, MAX_TAP_MS);
  }

  release(): void {
    if (!this.isPressed) return;
    const { isHeld, isRecording } = this;
    this.reset();
    if (isRecording) this.callbacks.onRecordingEnd();
    else if (!isHeld) this.callbacks.onTap();
  }

  /** Ends the press without a photo or video. */
  reset(): void {
    clearTimeout(this.timer);
    this.isPressed = false;
    this.isHeld = false;
    this.isRecording = false;
  }

  private hold(): void {
    this.isHeld = true;
    this.timer = setTimeout(this.startRecording, RECORDING_DELAY_MS);
  }

  private startRecording(): void {
    this.isRecording = true;
    this.timer = setTimeout(this.release, MAX_VIDEO_MS);
    // Call this last, because it resets the shutter if the recording can't start.
    this.callbacks.onRecordingStart();
  }
}
