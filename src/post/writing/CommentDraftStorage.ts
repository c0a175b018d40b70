import { reaction } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { KeyValueStore } from '@/app/stores/KeyValueStore';
import type { KeyOf } from '@/app/stores/storedKeys';

/**
 * Stores the draft that is open on a page. `commentSubmission` can change the stored draft meanwhile: it puts
 * back a comment that couldn't be sent, and removes one that has arrived after all.
 */
export class CommentDraftStorage {
  /** The text that the page has read or saved last. */
  private knownText = '';

  constructor(
    private readonly store: KeyValueStore,
    private readonly key: KeyOf<'string'>,
  ) {}

  /** An empty text removes the draft. */
  save(text: string): void {
    this.knownText = text;
    void (text ? this.store.setString(this.key, text) : this.store.remove(this.key));
  }

  /** Calls the listener if there is a stored draft, and whenever `commentSubmission` changes it. */
  subscribe(listener: () => void): Disposer {
    const onStored = (text: string) => {
      if (text === this.knownText) return;
      this.knownText = text;
      listener();
    };
    return reaction(() => this.store.getString(this.key), onStored, { fireImmediately: true });
  }
}
