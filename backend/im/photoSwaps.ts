import { randomUUID } from 'node:crypto';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { ExchangeContent } from '@/im/contents';
import { parseJsonMap } from '@/im/contents/json';
import { decodeContent } from '@/im/contents/payload';
import { userIdOf } from '../accounts/users';
import { DAY, SECOND } from '../clock';
import type { Collection } from '../storage/store';
import type { Stores } from '../stores';
import type { Chats } from './chats';
import type { MessageActions } from './messageActions';
import { channelFor, type Message } from './messageLog';

/** A photo offer expires after this time, because the app no longer loads photos that are this old. */
const SWAP_PERIOD_MS = 7 * DAY;

interface Swap {
  from: string;
  to: string;
  /** Ids of the messages with the two photos. A recalled photo can't be replaced: that takes a new swap. */
  offer?: number;
  answer?: number;
}

/** The state of an offered photo. A recalled offer counts as missing. */
export type OfferState = 'open' | 'answered' | 'expired' | 'missing';

/**
 * Lets two users swap photos. Each user can open the other's photo only once both photos are sent. The API
 * calls a swap an exchange.
 */
export class PhotoSwaps {
  private readonly swaps: Collection<Swap>;

  constructor(
    private readonly chats: Chats,
    private readonly actions: MessageActions,
    private readonly backend: Stores,
  ) {
    this.swaps = backend.store.collection('im_swaps');
    chats.listeners.push((message) => {
      if (message.kind === ExchangeContent.type) this.onPhoto(message);
    });
  }

  start(from: string, to: string): string {
    const id = randomUUID();
    this.swaps.put(id, { from, to });
    return id;
  }

  canAnswer(id: string, uid: string): boolean {
    return this.swaps.get(id)?.to === uid && this.offerState(id) === 'open';
  }

  offerState(id: string): OfferState {
    const swap = this.swaps.get(id);
    const offer = swap && this.findOffer(swap);
    if (!offer) return 'missing';
    if (this.backend.now() - offer.time * SECOND > SWAP_PERIOD_MS) return 'expired';
    return swap.answer === undefined ? 'open' : 'answered';
  }

  /** The message with the offered photo. Undefined if it was recalled, or not sent yet. */
  private findOffer({ offer }: Swap): Message | undefined {
    if (offer === undefined || this.chats.log.stateOf(offer)?.revokedBy) return undefined;
    return this.chats.log.get(offer);
  }

  private onPhoto(message: Message): void {
    // Uses the app's decoder, so that the server checks exactly the photo that the receiver would see.
    const { id, url } = decodeContent(
      ExchangeContent.type,
      parseJsonMap(message.content)!,
    ) as ExchangeContent;
    const { media } = this.backend;
    const swap = this.swaps.get(id);
    const path = media.pathOf(url);
    // Ignores photos that don't belong to the sender, or that the sender may not show to others.
    if (!swap || !media.isOwn(path, userIdOf(message.from)) || !media.isShareable(path)) return;
    const isOffer = message.from === swap.from && message.to === swap.to && swap.offer === undefined;
    const isAnswer = message.from === swap.to && message.to === swap.from;
    if (isOffer) this.swaps.patch(id, { offer: message.id });
    if (isAnswer) this.onAnswer(id, swap, message);
  }

  private onAnswer(id: string, swap: Swap, answer: Message): void {
    const offer = this.findOffer(swap);
    if (!offer || this.offerState(id) !== 'open') {
      // The offer is no longer open. Recalls the answer, because its sender would get no photo in return.
      this.actions.recallAll([answer]);
      return;
    }
    this.swaps.patch(id, { answer: answer.id });
    this.complete(offer, answer);
  }

  private complete(offer: Message, answer: Message): void {
    this.chats.log.patchState(offer, { peerId: answer.id });
    this.chats.log.patchState(answer, { peerId: offer.id });
    for (const uid of [offer.from, answer.from]) {
      this.chats.commands.send(uid, CmdType.SyncImageExchange, {
        channel_id: channelFor(uid, answer),
        channel_type: answer.channelType,
        initiator_message_id: String(offer.id),
        peer_message_id: String(answer.id),
      });
    }
  }
}
