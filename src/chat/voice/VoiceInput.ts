import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import { t } from '@/app/texts/texts';
import type { LocalPath } from '@/device/files';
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

/** What was said, and where the phone keeps it. */
interface Voice {
  timeTrad: number;
  sound: Blob;
  localPath?: LocalPath;
}

type KeptVoice = Required<Omit<Voice, 'sound'>>;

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
    /** Under which the phone keeps what its user has yet to decide on. */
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
    // A finger that leaves together with the app isn't always told of, and nobody is overheard.
    this.stopFollowing = this.services.device.lifecycle.listen((state) => {
      if (state === 'hidden') void this.interrupt();
    });
    voicePlayerOf(this.services).stop();
    try {
      // Nobody holds on while he reads and answers what the phone asks.
      const isAllowed = (await this.sender.ensureCanSend()) && (await askPermission(this.services, 'audio'));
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
    const voice = await this.finish(recording);
    if (voice) await this.deliver(voice);
  }

  /** The phone has taken the finger or the microphone away. Nothing is lost, and nothing goes out half said. */
  async interrupt(): Promise<void> {
    const recording = this.end();
    if (!recording) return;
    if (this.seconds < 1) return recording.discard();
    const voice = await this.finish(recording);
    if (voice) await this.offer(voice);
  }

  /** The app was ended before its user had said what becomes of his words. */
  async resume(): Promise<void> {
    const { store, device } = this.services;
    const kept = store.readJson<KeptVoice | undefined>(this.key, undefined);
    const sound = kept && (await device.files.find(kept.localPath));
    if (sound) await this.offer({ ...kept, sound });
  }

  private async finish(recording: VoiceRecording): Promise<Voice | undefined> {
    const { seconds: timeTrad, services } = this;
    try {
      return { timeTrad, sound: await recording.stop() };
    } catch (error) {
      tellFailure(error, services.reportError);
      return undefined;
    }
  }

  private async offer(voice: Voice): Promise<void> {
    const { store, device, currentUser } = this.services;
    const { signal } = currentUser.session;
    const localPath = await this.keep(voice);
    if (localPath) void store.setString(this.key, JSON.stringify({ timeTrad: voice.timeTrad, localPath }));
    const title = `${t('voice')} ${voice.timeTrad}''`;
    // Nothing but its buttons closes it: no notification leads past what was said.
    const isSent = await showConfirmDialog({ title, confirmText: t('send'), barrierDismissible: false });
    // The login page has closed it: what was said waits for its user.
    if (signal.aborted) return;
    if (isSent) await this.deliver(voice);
    else if (localPath) await device.files.remove(localPath);
    await store.remove(this.key);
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
  private async deliver(voice: Voice): Promise<void> {
    const { timeTrad } = voice;
    const localPath = await this.keep(voice);
    const isSent = localPath && (await this.sender.sendContent(VoiceContent.create({ timeTrad, localPath })));
    if (!isSent) await this.offer(voice);
  }

  private async keep(voice: Voice): Promise<LocalPath | undefined> {
    const { device, reportError } = this.services;
    try {
      voice.localPath ??= (await device.files.add(voice.sound)).path;
    } catch (error) {
      tellFailure(error, reportError);
    }
    return voice.localPath;
  }
}
