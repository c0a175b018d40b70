import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import { t } from '@/app/texts/texts';
import type { LocalPath } from '@/device/files';
import { recordVoice, type VoiceRecording } from '@/device/voice/recordVoice';
import { VoiceContent } from '@/im/contents';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { ensurePermission } from '@/ui_kit/permissions/ensurePermission';
import type { MessageSender } from '../input/ChatInputTarget';
import { voicePlayerOf } from './VoicePlayer';

/** A recording is sent automatically when it reaches this length. */
const MAX_SECONDS = 59;
const TICK_MS = 200;
/** In design units. Releasing the button after sliding this far cancels the recording. */
const CANCEL_DISTANCE = 60;

/** A finished recording. It has a `localPath` once it is saved on the phone. */
interface Voice {
  timeTrad: number;
  sound: Blob;
  localPath?: LocalPath;
}

type StoredVoice = Required<Omit<Voice, 'sound'>>;

/** Records a voice message while a button is held. Releasing sends it, sliding away first cancels it. */
export class VoiceInput {
  isRecording = false;
  elapsedSeconds = 0;
  willCancel = false;
  /** Identifies the current press, because the microphone may open only after the next one has started. */
  private press?: object = undefined;
  private recording?: VoiceRecording = undefined;
  private startedAt = 0;
  private timer?: ReturnType<typeof setInterval> = undefined;
  private stopListening?: () => void = undefined;

  constructor(
    private readonly services: Services,
    private readonly sender: MessageSender,
    /** Storage key of an interrupted recording that the user has neither sent nor discarded yet. */
    private readonly key: UnsentKey,
    private readonly record = recordVoice,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async hold(): Promise<void> {
    if (this.press) return;
    const press = {};
    this.press = press;
    this.willCancel = false;
    // When the app is hidden, browsers may not report that the finger was lifted.
    this.stopListening = this.services.device.lifecycle.listen((state) => {
      if (state === 'hidden') void this.interrupt();
    });
    voicePlayerOf(this.services).stop();
    try {
      // A dialog may appear here. The user then has to release the button, which ends the press.
      const isAllowed =
        (await this.sender.ensureCanSend()) && (await ensurePermission(this.services, 'audio'));
      if (!isAllowed || press !== this.press) return;
      const recording = await this.record();
      if (press === this.press) return this.begin(recording);
      recording.discard();
      showToast(t('voiceTooShort'));
    } catch (error) {
      // A DOMException comes from the microphone. Offline, the encoder's code may be missing instead.
      const isMicrophone = error instanceof DOMException;
      showAndReportError(
        error,
        this.services.reportError,
        isMicrophone ? 'enableMicrophone' : 'errorOccurred',
      );
    } finally {
      if (!this.recording && press === this.press) this.end();
    }
  }

  /** `distance` is how far the finger has moved since the press, in design units. */
  slide(distance: number): void {
    this.willCancel = this.isRecording && distance > CANCEL_DISTANCE;
  }

  async release(): Promise<void> {
    const { willCancel } = this;
    const recording = this.end();
    if (!recording) return;
    if (willCancel) return recording.discard();
    if (this.elapsedSeconds < 1) {
      recording.discard();
      return showToast(t('voiceTooShort'));
    }
    const voice = await this.encode(recording);
    if (voice) await this.send(voice);
  }

  /**
   * Stops a recording that the user didn't end, such as when the app is hidden, and asks whether to send it.
   */
  async interrupt(): Promise<void> {
    const recording = this.end();
    if (!recording) return;
    if (this.elapsedSeconds < 1) return recording.discard();
    const voice = await this.encode(recording);
    if (voice) await this.askToSend(voice);
  }

  /** Asks again about an interrupted recording if the app was closed before the user answered. */
  async resume(): Promise<void> {
    const { store, device } = this.services;
    const stored = store.readJson<StoredVoice | undefined>(this.key, undefined);
    const sound = stored && (await device.files.find(stored.localPath));
    if (sound) await this.askToSend({ ...stored, sound });
  }

  private async encode(recording: VoiceRecording): Promise<Voice | undefined> {
    const { elapsedSeconds: timeTrad, services } = this;
    try {
      return { timeTrad, sound: await recording.stop() };
    } catch (error) {
      showAndReportError(error, services.reportError);
      return undefined;
    }
  }

  private async askToSend(voice: Voice): Promise<void> {
    const { store, device, currentUser } = this.services;
    const { signal } = currentUser.session;
    const localPath = await this.save(voice);
    if (localPath) void store.setString(this.key, JSON.stringify({ timeTrad: voice.timeTrad, localPath }));
    const title = `${t('voice')} ${voice.timeTrad}''`;
    // Not dismissible: tapping a notification must not discard the recording.
    const isSent = await showConfirmDialog({ title, confirmText: t('send'), barrierDismissible: false });
    // A logout has closed the dialog. The recording stays stored until the user logs in again.
    if (signal.aborted) return;
    if (isSent) await this.send(voice);
    else if (localPath) await device.files.remove(localPath);
    await store.remove(this.key);
  }

  private begin(recording: VoiceRecording): void {
    this.recording = recording;
    this.startedAt = Date.now();
    this.elapsedSeconds = 0;
    this.isRecording = true;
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

  /** Ends the press and returns its recording, if one had started. */
  private end(): VoiceRecording | undefined {
    const { recording } = this;
    clearInterval(this.timer);
    this.stopListening?.();
    if (recording) this.updateElapsedSeconds();
    this.press = undefined;
    this.recording = undefined;
    this.isRecording = false;
    return recording;
  }

  /** Sends a recording. If that fails, for example because the storage is full, the user is asked again. */
  private async send(voice: Voice): Promise<void> {
    const { timeTrad } = voice;
    const localPath = await this.save(voice);
    const isSent = localPath && (await this.sender.sendContent(VoiceContent.create({ timeTrad, localPath })));
    if (!isSent) await this.askToSend(voice);
  }

  private async save(voice: Voice): Promise<LocalPath | undefined> {
    const { device, reportError } = this.services;
    try {
      voice.localPath ??= (await device.files.add(voice.sound)).path;
    } catch (error) {
      showAndReportError(error, reportError);
    }
    return voice.localPath;
  }
}
