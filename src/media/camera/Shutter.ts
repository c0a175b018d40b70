import { makeAutoObservable } from 'mobx';

/** So long a finger rests on the shutter before that means a video, and then until the video begins. */
const HOLD_MS = 300;
const START_MS = 200;
export const LONGEST_MS = 30_000;

interface ShutterEvents {
  tap: () => void;
  startRecording: () => void;
  stopRecording: () => void;
}

/** The button that takes a picture when tapped, and a video as long as it is held. */
export class Shutter {
  pressed = false;
  /** Held long enough: what follows is a video. */
  private held = false;
  recording = false;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly takesVideo: boolean,
    private readonly events: ShutterEvents,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  press(): void {
    this.pressed = true;
    if (this.takesVideo) this.timer = setTimeout(this.hold, HOLD_MS);
  }

  release(): void {
    if (!this.pressed) return;
    clearTimeout(this.timer);
    const { held, recording } = this;
    this.reset();
    if (recording) this.events.stopRecording();
    else if (!held) this.events.tap();
  }

  /** The finger was taken away, or the camera was. */
  reset(): void {
    clearTimeout(this.timer);
    this.pressed = false;
    this.held = false;
    this.recording = false;
  }

  private hold(): void {
    this.held = true;
    this.timer = setTimeout(this.begin, START_MS);
  }

  private begin(): void {
    this.recording = true;
    this.events.startRecording();
    this.timer = setTimeout(this.release, LONGEST_MS);
  }
}
