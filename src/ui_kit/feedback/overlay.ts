import { makeAutoObservable } from 'mobx';
import { navigator } from '@/app/navigation/Navigator';

interface ToastOptions {
  /** If the toast appears while the app is hidden, this time starts when the user returns. */
  durationMs?: number;
  /** Blocks the page. The first tap anywhere only closes the toast. */
  modal?: boolean;
  /** Turns the toast into a notice at the bottom of the screen. */
  title?: string;
}

interface Toast extends ToastOptions {
  text: string;
}

/** The loading indicator stays this long after an action has ended, so that the result can render first. */
const LOADING_LINGER_MS = 800;

/**
 * Shows either a toast or the loading indicator above all pages. The indicator blocks the page, and so does a
 * toast while an action is running. A page or dialog that opens in the meantime isn't blocked: it is the
 * action's result.
 */
class Overlay {
  toast?: Toast;
  /** The number of running actions for which the user has to wait. */
  private runningActions = 0;
  /** The button that started the first running action. */
  private startedBy?: string;
  /** The button whose click handler is running right now. */
  private clickedButton?: string;
  private isLingering = false;
  private lingerTimer?: ReturnType<typeof setTimeout>;
  /** The id of the topmost layer when the latest action started. */
  private topLayerAtStart = 0;
  private toastTimer?: ReturnType<typeof setTimeout>;
  private isAppVisible = true;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  showToast(text: string, { durationMs = 3000, modal = false, title }: ToastOptions = {}) {
    this.closeToast();
    this.toast = { text, durationMs, modal, title };
    this.startToastTimer();
  }

  /**
   * Call this when the app becomes visible, and the returned function when it is hidden. A toast that appears
   * while the app is hidden, such as "The upload has failed", stays until the user has returned and read it.
   */
  onAppVisible(): () => void {
    this.isAppVisible = true;
    this.startToastTimer();
    return () => {
      this.isAppVisible = false;
    };
  }

  closeToast() {
    clearTimeout(this.toastTimer);
    this.toastTimer = undefined;
    this.toast = undefined;
  }

  /** Runs a button's click handler. If it starts an action, the spinner shows in the button. */
  handleClick(buttonId: string, onClick: () => unknown) {
    this.clickedButton = buttonId;
    try {
      onClick();
    } finally {
      this.clickedButton = undefined;
    }
  }

  /** Call this when a button is removed. Its spinner then moves to the middle of the page. */
  forgetButton(buttonId: string) {
    if (this.startedBy === buttonId) this.startedBy = undefined;
  }

  showLoading() {
    this.closeToast();
    if (!this.isRunning) this.startedBy = this.clickedButton;
    this.runningActions++;
    this.topLayerAtStart = topLayerId();
  }

  hideLoading() {
    this.runningActions--;
    this.isLingering = true;
    clearTimeout(this.lingerTimer);
    this.lingerTimer = setTimeout(this.endLingering, LOADING_LINGER_MS);
  }

  get isRunning(): boolean {
    return this.runningActions > 0;
  }

  private get isWaiting(): boolean {
    const hasNewLayer = topLayerId() > this.topLayerAtStart;
    return !this.toast && (this.isRunning || this.isLingering) && !hasNewLayer;
  }

  /** The id of the button that shows a spinner. */
  get busyButton(): string | undefined {
    return this.isWaiting ? this.startedBy : undefined;
  }

  get showsLoading(): boolean {
    return this.isWaiting && this.startedBy === undefined;
  }

  get isBlocking(): boolean {
    return this.isWaiting || (this.toast !== undefined && (this.isRunning || this.toast.modal === true));
  }

  private startToastTimer() {
    if (this.toast && this.isAppVisible)
      this.toastTimer ??= setTimeout(this.closeToast, this.toast.durationMs);
  }

  private endLingering() {
    this.isLingering = false;
  }
}

const topLayerId = () => navigator.top?.id ?? 0;

export const overlay = new Overlay();

export const showToast = (text: string, options?: ToastOptions) => overlay.showToast(text, options);
export const showTipBanner = (title: string, text: string) =>
  overlay.showToast(text, { title, durationMs: 2000 });
export const showLoading = () => overlay.showLoading();
export const hideLoading = () => overlay.hideLoading();
