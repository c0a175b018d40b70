import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { recordVoice, type VoiceRecording } from '@/device/voice/recordVoice';
import { VoiceContent } from '@/im/contents';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showToast } from '@/ui_kit/feedback/overlay';
import { tellFailure } from '@/ui_kit/feedback/tellFailure';
import { askPermission } from '@/ui_kit/permissions/askPermission';
import type { MessageSender } from '../input/ChatInputTarget';
import { voicePlayerOf } from './VoicePlayer';

/** In seconds. Then it is sent by itself. */
const MAX_SECONDS = 59;
/** In design units: a finger that has moved so far up discards what it lets go. */
const AWAY = 60;

/** Talks as long as a finger rests: lifting it sends, sliding it away before discards. */
export class VoiceInput {
  isRecording = false;
  /** Of the recording, whole ones. */
  seconds = 0;
  willCancel = false;
  /** Another object for each press: the microphone may open after the finger has left. */
  private press?: object = undefined;
  private recording?: VoiceRecording = undefined;
  private startedAt = 0;
  private timer?: ReturnType<typeof setInterval> = undefined;
  private stopFollowing?: () => void = undefined;

  constructor(
    private readonly services: Services,
    private readonly sender: MessageSender,
    private readonly record = recordVoice,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async hold(): Promise<void> {
    if (this.press) return;
    const press = {};
    this.press = press;
    this.willCancel = false;
    // A finger that leaves together with the app isn't always told of, and nobody is overheard.
    this.stopFollowing = this.services.device.lifecycle.listen((state) => {
      if (state === 'hidden') void this.interrupt();
    });
    voicePlayerOf(this.services).stop();
    try {
      // Nobody holds on while he reads and answers what the phone asks.
      const isAllowed = (await this.sender.mayWrite()) && (await askPermission(this.services, 'audio'));
      if (!isAllowed || press !== this.press) return;
      const recording = await this.record();
      if (press === this.press) return this.begin(recording);
      recording.discard();
      showToast(t('voiceTooShort'));
    } catch (error) {
      // Without a network the encoder may be missing, and the microphone is no help.
      const isMicrophone = error instanceof DOMException;
      tellFailure(error, this.services.reportError, isMicrophone ? 'enableMicrophone' : 'errorOccurred');
    } finally {
      if (!this.recording && press === this.press) this.end();
    }
  }

  /** How far above the place where it came down the finger is now, in design units. */
  slide(distance: number): void {
    this.willCancel = this.isRecording && distance > AWAY;
  }

  async release(): Promise<void> {
    const { willCancel } = this;
    const recording = this.end();
    if (!recording) return;
    if (willCancel) return recording.discard();
    if (this.seconds < 1) {
      recording.discard();
      return showToast(t('voiceTooShort'));
    }
    await this.deliver(soundOf(recording));
  }

  /** The phone has taken the finger or the microphone away. Nothing is lost, and nothing goes out half said. */
  async interrupt(): Promise<void> {
    const recording = this.end();
    if (this.seconds < 1) recording?.discard();
    else if (recording) await this.offer(soundOf(recording));
  }

  private async offer(sound: Promise<Blob>): Promise<void> {
    const title = `${t('voice')} ${this.seconds}''`;
    // Nothing but its buttons closes it: no notification leads past what was said.
    const isSent = await showConfirmDialog({ title, confirmText: t('send'), barrierDismissible: false });
    if (isSent) await this.deliver(sound);
  }

  private begin(recording: VoiceRecording): void {
    this.recording = recording;
    this.startedAt = Date.now();
    this.seconds = 0;
    this.isRecording = true;
    this.timer = setInterval(this.count, 200);
    void recording.interrupted.then(() => {
      if (this.recording === recording) void this.interrupt();
    });
  }

  private count(): void {
    this.seconds = Math.min(Math.floor((Date.now() - this.startedAt) / 1000), MAX_SECONDS);
    if (this.seconds < MAX_SECONDS) return;
    this.willCancel = false;
    void this.release();
  }

  /** The finger counts no more. Gives what was recorded, if anything. */
  private end(): VoiceRecording | undefined {
    const { recording } = this;
    clearInterval(this.timer);
    this.stopFollowing?.();
    if (recording) this.seconds = Math.min(Math.floor((Date.now() - this.startedAt) / 1000), MAX_SECONDS);
    this.press = undefined;
    this.recording = undefined;
    this.isRecording = false;
    return recording;
  }

  /** What can't go out, as on a full phone, isn't lost: its user is asked again. */
  private async deliver(sound: Promise<Blob>): Promise<void> {
    const { seconds: timeTrad, services } = this;
    const fail = (error: unknown) => tellFailure(error, services.reportError);
    const file = await sound.catch(fail);
    if (!file) return;
    const stored = await services.device.files.add(file).catch(fail);
    const isSent =
      stored && (await this.sender.sendContent(VoiceContent.create({ timeTrad, localPath: stored.path })));
    if (!isSent) await this.offer(sound);
  }
}

/** The phone listens no longer, however long it takes until the sound is wanted. */
function soundOf(recording: VoiceRecording): Promise<Blob> {
  const sound = recording.stop();
  // Whoever wants it hears of a failure.
  sound.catch(() => {});
  return sound;
}
