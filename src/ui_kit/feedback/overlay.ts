import { makeAutoObservable } from 'mobx';
import { LoadingIndicator } from './LoadingIndicator';

const TOAST_MS = 3000;
const TIP_MS = 2000;

interface ToastOptions {
  /** How long the toast is visible. If the app is hidden, the time starts when the user returns. */
  durationMs?: number;
  /** Blocks the page. The first tap anywhere only closes the toast. */
  modal?: boolean;
  /** With a title, the toast appears at the bottom of the screen. */
  title?: string;
}

interface Toast extends ToastOptions {
  text: string;
}

/** Shows either a toast or the loading indicator above all pages. */
class Overlay {
  toast?: Toast = undefined;
  readonly loading = new LoadingIndicator();
  private toastTimer?: ReturnType<typeof setTimeout>;
  private isAppVisible = true;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Whether taps on the page are blocked because of an action or a modal toast. */
  get isBlocking(): boolean {
    if (!this.toast) return this.loading.isVisible;
    // The toast hides the loading indicator, so the page is usable as soon as the action has ended.
    return this.loading.isRunning || this.toast.modal === true;
  }

  get showsLoading(): boolean {
    return !this.toast && this.loading.isVisible && this.loading.button === undefined;
  }

  isButtonBusy(buttonId: string): boolean {
    return !this.toast && this.loading.isVisible && this.loading.button === buttonId;
  }

  showLoading(): void {
    this.closeToast();
    this.loading.start();
  }

  hideLoading(): void {
    this.loading.end();
  }

  showToast(text: string, { durationMs = TOAST_MS, modal = false, title }: ToastOptions = {}): void {
    this.closeToast();
    this.toast = { text, durationMs, modal, title };
    if (this.isAppVisible) this.startToastTimer();
  }

  closeToast(): void {
    clearTimeout(this.toastTimer);
    this.toastTimer = undefined;
    this.toast = undefined;
  }

  /**
   * Call this when the app is hidden or shown. A toast that appears while the app is hidden, such as "The
   * upload has failed", stays until the user has returned and read it.
   */
  setAppVisible(isVisible: boolean): void {
    this.isAppVisible = isVisible;
    const isTimerRunning = this.toastTimer !== undefined;
    if (isVisible && !isTimerRunning) this.startToastTimer();
  }

  private startToastTimer(): void {
    if (this.toast) this.toastTimer = setTimeout(this.closeToast, this.toast.durationMs);
  }
}

export const overlay = new Overlay();

export const showToast = (text: string, options?: ToastOptions) => overlay.showToast(text, options);
export const showLoading = () => overlay.showLoading();
export const hideLoading = () => overlay.hideLoading();
/** Shows a toast with a title. */
export const showTipBanner = (title: string, text: string) => showToast(text, { title, durationMs: TIP_MS });
