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
import { TimedRecording } from './TimedRecording';
import { voicePlayerOf } from './VoicePlayer';
import { type Voice, VoiceSender } from './VoiceSender';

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
  willCancel = false;
  /**
   * Aborted when the user releases the button, which may be before the microphone has opened. This ends
   * everything that belongs to the press.
   */
  private press?: AbortController = undefined;
  private recording?: TimedRecording = undefined;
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

  get elapsedSeconds(): number {
    return this.recording?.seconds ?? 0;
  }

  async hold(): Promise<void> {
    if (this.press) return;
    this.press = new AbortController();
    const { signal } = this.press;
    this.willCancel = false;
    // Ends the recording when the app is hidden, because browsers may not report that the finger was lifted.
    const stopListening = this.services.device.lifecycle.listen((state) => {
      if (state === 'hidden') void this.interrupt();
    });
    signal.addEventListener('abort', stopListening);
    voicePlayerOf(this.services).stop();
    const recording = await this.openMicrophone(signal);
    if (recording) this.begin(recording, signal);
    else if (!signal.aborted) this.endPress();
  }

  /** `distance` is how far the finger has moved since the press, in units of 1/375 of the screen width. */
  slide(distance: number): void {
    this.willCancel = this.isRecording && distance > CANCEL_DISTANCE;
  }

  async release(): Promise<void> {
    const { willCancel } = this;
    const recording = this.endPress();
    if (!recording) return;
    if (willCancel) return recording.discard();
    if (recording.seconds < 1) return discardShort(recording);
    const voice = await this.encode(recording);
    if (voice) await this.voiceSender.send(voice);
  }

  /**
   * Stops a recording that the user didn't end themselves, for example because the app was hidden. Asks the
   * user whether to send it.
   */
  async interrupt(): Promise<void> {
    const recording = this.endPress();
    if (!recording) return;
    if (recording.seconds < 1) return recording.discard();
    const voice = await this.encode(recording);
    if (voice) await this.voiceSender.askToSend(voice);
  }

  /** Asks again whether to send unsent recordings, if the app was closed before the user answered. */
  resume(): Promise<void> {
    return this.voiceSender.resume();
  }

  /** Resolves to undefined if the user can't record, or has released the button in the meantime. */
  private async openMicrophone(press: AbortSignal): Promise<VoiceRecording | undefined> {
    try {
      // `ensureCanSend` and `ensurePermission` may open a dialog. To answer it, the user must release the
      // button, which aborts `press`.
      const isAllowed =
        (await this.sender.ensureCanSend()) && (await ensurePermission(this.services, 'audio'));
      if (!isAllowed || press.aborted) return undefined;
      const recording = await this.record();
      if (!press.aborted) return recording;
      discardShort(recording);
    } catch (error) {
      void showDeviceError(error, 'audio', this.services.reportError);
    }
    return undefined;
  }

  private begin(opened: VoiceRecording, press: AbortSignal): void {
    const recording = new TimedRecording(opened, press, this.sendFull);
    this.recording = recording;
    void opened.interrupted.then(() => {
      if (this.recording === recording) void this.interrupt();
    });
  }

  /** Sends a recording that has reached its maximum length, even if the finger has slid away. */
  private sendFull(): void {
    this.willCancel = false;
    void this.release();
  }

  private async encode(recording: TimedRecording): Promise<Voice | undefined> {
    try {
      return await recording.finish();
    } catch (error) {
      showAndReportError(error, this.services.reportError);
      return undefined;
    }
  }

  /** Returns the recording, or undefined if it hadn't started yet. */
  private endPress(): TimedRecording | undefined {
    const { recording } = this;
    this.press?.abort();
    this.press = undefined;
    this.recording = undefined;
    return recording;
  }
}

function discardShort(recording: Pick<VoiceRecording, 'discard'>): void {
  recording.discard();
  showToast(t('voiceTooShort'));
}
