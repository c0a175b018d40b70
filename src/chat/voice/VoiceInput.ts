import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import { t } from '@/app/texts/texts';
import { recordVoice, type VoiceRecording } from '@/device/voice/recordVoice';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { ensurePermission } from '@/ui_kit/permissions/ensurePermission';
import { showDeviceError } from '@/ui_kit/permissions/showDeviceError';
import type { MessageSender } from '../input/MessageSender';
import { voicePlayerOf } from './VoicePlayer';
import { type Voice, VoiceSender } from './VoiceSender';

/**
 * A recording is sent automatically when it reaches this length, even if the user's finger has slid away from
 * the button.
 */
const MAX_SECONDS = 59;
const TICK_MS = 200;
/**
 * In units of 1/375 of the screen width. If the user slides their finger this far before releasing the
 * button, the recording is canceled.
 */
const CANCEL_DISTANCE = 60;

/**
 * Records a voice message while a button is held. Releasing the button sends the message, unless the finger
 * has slid away.
 */
export class VoiceInput {
  elapsedSeconds = 0;
  willCancel = false;
  /** Aborted when the user releases the button, which may be before the microphone has opened. */
  private press?: AbortController = undefined;
  private recording?: VoiceRecording = undefined;
  private startedAt = 0;
  private timer?: ReturnType<typeof setInterval> = undefined;
  private stopListening?: () => void = undefined;
  private readonly voiceSender: VoiceSender;

  constructor(
    private readonly services: Services,
    private readonly sender: MessageSender,
    unsentKey: UnsentKey,
    private readonly record = recordVoice,
  ) {
    this.voiceSender = new VoiceSender(services, sender, unsentKey);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isRecording(): boolean {
    return this.recording !== undefined;
  }

  async hold(): Promise<void> {
    if (this.press) return;
    this.press = new AbortController();
    const { signal } = this.press;
    this.willCancel = false;
    // Ends the recording when the app is hidden, because browsers may not report that the finger was lifted.
    this.stopListening = this.services.device.lifecycle.listen((state) => {
      if (state === 'hidden') void this.interrupt();
    });
    voicePlayerOf(this.services).stop();
    try {
      // `ensureCanSend` and `ensurePermission` may open a dialog. To answer it, the user must release the
      // button, which aborts `signal`.
      const isAllowed =
        (await this.sender.ensureCanSend()) && (await ensurePermission(this.services, 'audio'));
      if (!isAllowed || signal.aborted) return;
      const recording = await this.record();
      if (signal.aborted) discardShort(recording);
      else this.begin(recording);
    } catch (error) {
      void showDeviceError(error, 'audio', this.services.reportError);
    } finally {
      // If recording couldn't start, end this press, so that the next one works.
      if (!this.recording && !signal.aborted) this.end();
    }
  }

  /** `distance` is how far the finger has moved since the press, in units of 1/375 of the screen width. */
  slide(distance: number): void {
    this.willCancel = this.isRecording && distance > CANCEL_DISTANCE;
  }

  async release(): Promise<void> {
    const { willCancel } = this;
    const recording = this.end();
    if (!recording) return;
    if (willCancel) return recording.discard();
    if (this.elapsedSeconds < 1) return discardShort(recording);
    const voice = await this.encode(recording);
    if (voice) await this.voiceSender.send(voice);
  }

  /**
   * Stops a recording that the user didn't end themselves, for example because the app was hidden. Asks the
   * user whether to send it.
   */
  async interrupt(): Promise<void> {
    const recording = this.end();
    if (!recording) return;
    if (this.elapsedSeconds < 1) return recording.discard();
    const voice = await this.encode(recording);
    if (voice) await this.voiceSender.askToSend(voice);
  }

  /** Asks again whether to send unsent recordings, if the app was closed before the user answered. */
  resume(): Promise<void> {
    return this.voiceSender.resume();
  }

  private async encode(recording: VoiceRecording): Promise<Voice | undefined> {
    const { elapsedSeconds: seconds, services } = this;
    try {
      return { seconds, sound: await recording.stop() };
    } catch (error) {
      showAndReportError(error, services.reportError);
      return undefined;
    }
  }

  private begin(recording: VoiceRecording): void {
    this.recording = recording;
    this.startedAt = Date.now();
    this.elapsedSeconds = 0;
    this.timer = setInterval(this.onTick, TICK_MS);
    void recording.interrupted.then(() => {
      if (this.recording === recording) void this.interrupt();
    });
  }

  private onTick(): void {
    this.updateElapsedSeconds();
    if (this.elapsedSeconds < MAX_SECONDS) return;
    this.willCancel = false;
    void this.release();
  }

  private updateElapsedSeconds(): void {
    this.elapsedSeconds = Math.min(Math.floor((Date.now() - this.startedAt) / 1000), MAX_SECONDS);
  }

  /** Stops the timer and the listeners. Returns the recording, or undefined if it hadn't started yet. */
  private end(): VoiceRecording | undefined {
    const { recording } = this;
    clearInterval(this.timer);
    this.stopListening?.();
    if (recording) this.updateElapsedSeconds();
    this.press?.abort();
    this.press = undefined;
    this.recording = undefined;
    return recording;
  }
}

function discardShort(recording: VoiceRecording): void {
  recording.discard();
  showToast(t('voiceTooShort'));
}
