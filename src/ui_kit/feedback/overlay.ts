import { makeAutoObservable } from 'mobx';
import { LoadingIndicator } from './LoadingIndicator';

const TOAST_MS = 3000;
const TIP_BANNER_MS = 2000;

interface ToastOptions {
  /** How long the toast is visible. If the app is hidden, the time starts when the user returns. */
  durationMs?: number;
  /** Blocks the page. The first tap anywhere only closes the toast. */
  modal?: boolean;
}

interface Toast extends ToastOptions {
  text: string;
  /** Only tip banners have a title. */
  title?: string;
}

/** Shows either a toast or the loading indicator above all pages. */
export class Overlay {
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

  showToast(toast: Toast): void {
    this.closeToast();
    this.toast = toast;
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
    if (!this.toast) return;
    const { durationMs = TOAST_MS } = this.toast;
    this.toastTimer = setTimeout(this.closeToast, durationMs);
  }
}

export const overlay = new Overlay();

export const showToast = (text: string, options?: ToastOptions) => overlay.showToast({ text, ...options });
/** Shows a message with a title at the bottom of the screen. */
export const showTipBanner = (title: string, text: string) =>
  overlay.showToast({ title, text, durationMs: TIP_BANNER_MS });
export const showLoading = () => overlay.showLoading();
export const hideLoading = () => overlay.hideLoading();
