import { makeAutoObservable } from 'mobx';
import type { Disposer } from '@/app/navigation/Layer';
import type { AppState } from '@/device/lifecycle';
import type { ChatContext } from './ChatContext';

/** Tracks whether the page of a chat is on the screen. */
export class ChatVisibility {
  /**
   * `prepared` before the page exists, `opening` during its transition, and `covered` while another page is
   * above it.
   */
  pageState: 'prepared' | 'opening' | 'shown' | 'covered' = 'prepared';
  private isAppShown = true;

  constructor(private readonly context: ChatContext) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Called when the chat's page opens. */
  start(): Disposer {
    const { lifecycle } = this.context.services.device;
    if (this.pageState === 'prepared') this.pageState = 'opening';
    this.onAppState(lifecycle.state);
    return lifecycle.listen((state) => this.onAppState(state));
  }

  /** Called after the page transition, and whenever another page covers or uncovers the chat. */
  onPageShown(isShown: boolean): void {
    this.pageState = isShown ? 'shown' : 'covered';
  }

  /** Whether the user sees the page, even if its transition hasn't ended. */
  get isOnScreen(): boolean {
    return this.isAppShown && (this.pageState === 'opening' || this.pageState === 'shown');
  }

  /** Whether the user sees the page and its transition has ended. */
  get isFullyShown(): boolean {
    return this.isAppShown && this.pageState === 'shown';
  }

  private onAppState(state: AppState): void {
    this.isAppShown = state === 'resumed';
  }
}
