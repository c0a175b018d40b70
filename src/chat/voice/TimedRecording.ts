import { makeAutoObservable } from 'mobx';
import type { VoiceRecording } from '@/device/voice/recordVoice';
import type { Voice } from './VoiceSender';

const MAX_SECONDS = 59;
const TICK_MS = 200;

/** A recording that measures its length while the user holds the button. */
export class TimedRecording {
  seconds = 0;
  private readonly startedAt = Date.now();

  /** `press` is aborted when the user releases the button. */
  constructor(
    private readonly recording: VoiceRecording,
    press: AbortSignal,
    onFull: () => void,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    const timer = setInterval(() => {
      this.measure();
      if (this.seconds === MAX_SECONDS) onFull();
    }, TICK_MS);
    press.addEventListener('abort', () => {
      clearInterval(timer);
      this.measure();
    });
  }

  async finish(): Promise<Voice> {
    return { seconds: this.seconds, sound: await this.recording.stop() };
  }

  discard(): void {
    this.recording.discard();
  }

  private measure(): void {
    this.seconds = Math.min(Math.floor((Date.now() - this.startedAt) / 1000), MAX_SECONDS);
  }
}
