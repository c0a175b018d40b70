import type { Services } from '@/app/services';
import type { UnsentKey } from '@/app/stores/unsentKeys';
import { t } from '@/app/texts/texts';
import type { LocalPath } from '@/device/files';
import { VoiceContent } from '@/im/contents';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import type { MessageSender } from '../input/MessageSender';
import { UnsentVoices } from './UnsentVoices';

/** A finished recording. */
export interface Voice {
  seconds: number;
  sound: Blob;
  /** Undefined until the recording is saved on the phone. */
  localPath?: LocalPath;
}

/** Sends recordings. After an interruption or a failure, the user decides what happens to the recording. */
export class VoiceSender {
  /** Aborted when the user logs out. The next user must not be asked about this user's recordings. */
  private readonly session: AbortSignal;
  private readonly unsent: UnsentVoices;

  constructor(
    private readonly services: Services,
    private readonly sender: MessageSender,
    unsentKey: UnsentKey,
  ) {
    this.session = services.currentUser.session.signal;
    this.unsent = new UnsentVoices(services.store, unsentKey);
  }

  /** Sends a recording. If that fails, asks the user whether to send it again. */
  async send(voice: Voice): Promise<void> {
    const saved = await this.save(voice);
    const { seconds: timeTrad, localPath } = saved;
    const isSent = localPath && (await this.sender.sendContent(VoiceContent.create({ timeTrad, localPath })));
    if (isSent) await this.unsent.remove(localPath);
    else await this.ask(saved);
  }

  /** Asks the user whether to send a recording. */
  async askToSend(voice: Voice): Promise<void> {
    await this.ask(await this.save(voice));
  }

  /** Asks again whether to send the stored recordings, if the app was closed before the user answered. */
  async resume(): Promise<void> {
    for (const { timeTrad: seconds, localPath } of this.unsent.all) {
      const sound = await this.services.device.files.find(localPath);
      if (sound) await this.ask({ seconds, localPath, sound });
    }
  }

  /** The recording stays stored until it is sent or discarded. */
  private async ask(voice: Voice): Promise<void> {
    const { seconds, localPath } = voice;
    if (localPath) this.unsent.add({ timeTrad: seconds, localPath });
    const title = `${t('voice')} ${seconds}''`;
    // Not dismissible: tapping a notification must not discard the recording.
    const question = { title, confirmText: t('send'), barrierDismissible: false };
    const wantsToSend = !this.session.aborted && (await showConfirmDialog(question));
    // If the user has logged out, the recording stays stored until they log in again.
    if (this.session.aborted) return;
    if (wantsToSend) return this.send(voice);
    if (!localPath) return;
    await this.services.device.files.remove(localPath);
    await this.unsent.remove(localPath);
  }

  /**
   * Saves the recording on the phone and returns it with its `localPath`.
   * If saving fails, shows the error and returns the recording unchanged.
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
