import type { Services } from '@/app/services';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import { t } from '@/app/texts/texts';
import type { LocalPath } from '@/device/files';
import { VoiceContent } from '@/im/contents';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import type { MessageSender } from '../input/ChatInputTarget';

/** A finished recording. */
export interface Voice {
  seconds: number;
  sound: Blob;
  /** Undefined until the recording is saved on the phone. */
  localPath?: LocalPath;
}

interface StoredVoice {
  timeTrad: number;
  localPath: LocalPath;
}

/** Sends recordings. After an interruption or a failure, the user decides what happens to the recording. */
export class VoiceSender {
  constructor(
    private readonly services: Services,
    private readonly sender: MessageSender,
    /** Storage key of a recording that the user has neither sent nor discarded yet. */
    private readonly unsentKey: UnsentKey,
  ) {}

  /** Sends a recording. If that fails, asks the user whether to send it again. */
  async send(voice: Voice): Promise<void> {
    const saved = await this.save(voice);
    if (!(await this.trySend(saved))) await this.askToSend(saved);
  }

  /**
   * Asks whether to send a recording, and asks again if that fails. The recording stays stored until it is
   * sent or discarded.
   */
  async askToSend(voice: Voice): Promise<void> {
    const { store, device, currentUser } = this.services;
    const { signal } = currentUser.session;
    const saved = await this.save(voice);
    this.storeUnsent(saved);
    const title = `${t('voice')} ${saved.seconds}''`;
    // Not dismissible: tapping a notification must not discard the recording.
    const question = { title, confirmText: t('send'), barrierDismissible: false };
    const wantsToSend = !signal.aborted && (await showConfirmDialog(question));
    // If the user has logged out, the recording stays stored until they log in again.
    if (signal.aborted) return;
    if (wantsToSend && !(await this.trySend(saved))) return this.askToSend(saved);
    if (!wantsToSend && saved.localPath) await device.files.remove(saved.localPath);
    await store.remove(this.unsentKey);
  }

  /** Asks again whether to send a stored recording, if the app was closed before the user answered. */
  async resume(): Promise<void> {
    const { store, device } = this.services;
    const stored = store.readJson<StoredVoice | undefined>(this.unsentKey, undefined);
    const sound = stored && (await device.files.find(stored.localPath));
    if (sound) await this.askToSend({ seconds: stored.timeTrad, localPath: stored.localPath, sound });
  }

  private storeUnsent({ seconds, localPath }: Voice): void {
    if (!localPath) return;
    const stored: StoredVoice = { timeTrad: seconds, localPath };
    void this.services.store.setString(this.unsentKey, JSON.stringify(stored));
  }

  /** Resolves to false if the recording isn't saved on the phone, or if it can't be sent. */
  private async trySend({ seconds, localPath }: Voice): Promise<boolean> {
    if (!localPath) return false;
    return this.sender.sendContent(VoiceContent.create({ timeTrad: seconds, localPath }));
  }

  /**
   * Saves the recording on the phone and returns it with its `localPath`. If saving fails, returns the
   * recording unchanged.
   */
  private async save(voice: Voice): Promise<Voice> {
    if (voice.localPath) return voice;
    const { device, reportError } = this.services;
    try {
      const { path: localPath } = await device.files.add(voice.sound);
      return { ...voice, localPath };
    } catch (error) {
      showAndReportError(error, reportError);
      return voice;
    }
  }
}
