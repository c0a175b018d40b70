import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import { sessionHook, sessionScoped } from '@/app/session/sessionScoped';
import { t } from '@/app/texts/texts';
import { isSeen } from '@/device/lifecycle';
import { type PlayingSound, playSound } from '@/device/voice/playSound';
import type { MessageRecord } from '@/im/client/store/records';
import { VoiceContent } from '@/im/contents';
import { showToast } from '@/ui_kit/feedback/overlay';
import { isMediaExpired } from '../model/mediaExpiry';

/** The one player of all voice messages: each that begins ends the one before. */
export class VoicePlayer {
  /** The message that is heard, or about to be. */
  playing?: string = undefined;
  private sound?: PlayingSound = undefined;
  /** Another one for each tap: the same message may be wanted anew before its sound has come. */
  private turn = 0;

  constructor(
    private readonly services: Pick<Services, 'device' | 'openMedia'>,
    private readonly play = playSound,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** A message that comes into sight is fetched: a tap then plays it at once. */
  async prepare(message: MessageRecord): Promise<void> {
    await this.open(message).catch(() => {});
  }

  /** A second tap stops it. */
  async toggle(message: MessageRecord): Promise<void> {
    const { clientMsgNo, timestamp } = message;
    const isPlaying = this.playing === clientMsgNo;
    this.stop();
    if (isPlaying) return;
    const { turn } = this;
    this.playing = clientMsgNo;
    try {
      const file = await this.open(message);
      if (turn !== this.turn) return;
      // On a slow line its user may have put the phone away meanwhile, with others around him.
      if (!isSeen(this.services.device.lifecycle.state)) return this.stop();
      const sound = await this.play(file);
      if (turn !== this.turn) return sound.stop();
      this.sound = sound;
      await sound.ended;
    } catch {
      if (turn === this.turn) showToast(t(isMediaExpired(timestamp) ? 'contentExpired' : 'loadFailed'));
    }
    if (turn === this.turn) this.stop();
  }

  stop(): void {
    this.turn++;
    this.sound?.stop();
    this.sound = undefined;
    this.playing = undefined;
  }

  end(): void {
    this.stop();
  }

  /** What was spoken here is still on the phone. */
  private async open({ body, timestamp }: MessageRecord): Promise<Blob> {
    if (body.type !== VoiceContent.type) throw new Error('Not a voice message');
    const { openMedia } = this.services;
    const fetch = () => openMedia(body.url, isMediaExpired(timestamp));
    return body.localPath ? openMedia(body.localPath).catch(fetch) : fetch();
  }
}

export const voicePlayerOf = sessionScoped((services) => new VoicePlayer(services));
export const useVoicePlayer = sessionHook(voicePlayerOf);
