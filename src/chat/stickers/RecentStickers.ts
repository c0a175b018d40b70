import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import { type Sticker, StickerIndex } from '@/ui_kit/richtext/stickers';

/** Two rows of the panel. */
const MOST = 10;

/** The stickers that this user sent lately. One that is among them keeps its place: nothing moves under a finger. */
export class RecentStickers {
  private ids: readonly string[];

  constructor(private readonly services: Pick<Services, 'store' | 'currentUser'>) {
    this.ids = services.store.getStringList(this.key);
    makeAutoObservable<this, 'services' | 'key'>(this, { services: false, key: false });
  }

  get stickers(): Sticker[] {
    return this.ids.flatMap((id) => StickerIndex.get(id) ?? []);
  }

  add({ id }: Sticker): void {
    if (this.ids.includes(String(id))) return;
    this.ids = [String(id), ...this.ids].slice(0, MOST);
    void this.services.store.setStringList(this.key, [...this.ids]);
  }

  private get key() {
    return this.services.currentUser.userKey('_recent_stickers');
  }
}
