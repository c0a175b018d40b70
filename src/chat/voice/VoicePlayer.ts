import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import { isAppVisible } from '@/device/lifecycle';
import { type PlayingSound, playSound } from '@/device/voice/playSound';
import type { MessageRecord } from '@/im/client/store/records';
import { VoiceContent } from '@/im/contents';
import { showToast } from '@/ui_kit/feedback/overlay';
import { isMediaExpired } from '../model/mediaExpiry';

/** Plays voice messages, one at a time: starting one stops the previous one. */
export class VoicePlayer {
  /** The `clientMsgNo` of the message that is playing or still loading. */
  playing?: string = undefined;
  private sound?: PlayingSound = undefined;
  /** Aborted by `stop`, so that a file that loads too late is not played. */
  private playback = new AbortController();

  constructor(
    private readonly services: Pick<Services, 'device' | 'openMedia'>,
    private readonly play = playSound,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /**
   * Downloads a voice message before the user taps it, so that it plays without
   * delay. Ignores errors, because `toggle` tries again and then shows them.
   */
  async prepare(message: MessageRecord): Promise<void> {
    await this.open(message).catch(() => {});
  }

  async toggle(message: MessageRecord): Promise<void> {
    const { clientMsgNo, timestamp } = message;
    const isPlaying = this.playing === clientMsgNo;
    this.stop();
    if (isPlaying) return;
    const { signal } = this.playback;
    this.playing = clientMsgNo;
    try {
      const file = await this.open(message);
      if (signal.aborted) return;
      // The user may have left the app during a slow download, and no longer expects a sound.
      if (!isAppVisible(this.services.device.lifecycle.state)) return this.stop();
      const sound = await this.play(file);
      if (signal.aborted) return sound.stop();
      this.sound = sound;
      await sound.ended;
    } catch {
      if (!signal.aborted) showToast(t(isMediaExpired(timestamp) ? 'contentExpired' : 'loadFailed'));
    }
    if (!signal.aborted) this.stop();
  }

  stop(): void {
    this.playback.abort();
    this.playback = new AbortController();
    this.sound?.stop();
    this.sound = undefined;
    this.playing = undefined;
  }

  /** Called when the user logs out. */
  end(): void {
    this.stop();
  }

  /** Voice messages that were recorded on this phone are read from the local file, if it still exists. */
  private async open({ body, timestamp }: MessageRecord): Promise<Blob> {
    if (body.type !== VoiceContent.type) throw new Error('Not a voice message');
    const { openMedia } = this.services;
    const fetch = () => openMedia(body.url, { fromCacheOnly: isMediaExpired(timestamp) });
    return body.localPath ? openMedia(body.localPath).catch(fetch) : fetch();
  }
}

export const voicePlayerOf = sessionScoped((services) => new VoicePlayer(services));
export const useVoicePlayer = sessionHook(voicePlayerOf);
