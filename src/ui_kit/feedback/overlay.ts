import { makeAutoObservable } from 'mobx';

interface ToastOptions {
  /** In milliseconds. */
  duration?: number;
  /** Keeps touches from the page: the first tap, wherever it falls, only closes the message. */
  modal?: boolean;
  /** Makes it a notice at the bottom of the screen. */
  title?: string;
}

interface Toast extends ToastOptions {
  text: string;
}

/** A wait ends a little later than the work: what it brought can be drawn first. */
const LOADING_LINGERS = 800;

/**
 * The one thing above all pages: a short message, or the sign that everything waits. Each takes the other's place; a
 * message during a wait leaves the page beneath out of reach until the wait has ended.
 */
class Overlay {
  toast?: Toast;
  loading = false;
  private waits = 0;
  private toastTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  showToast(text: string, { duration = 3000, modal = false, title }: ToastOptions = {}) {
    clearTimeout(this.toastTimer);
    this.toast = { text, modal, title };
    this.toastTimer = setTimeout(() => this.closeToast(), duration);
  }

  closeToast() {
    clearTimeout(this.toastTimer);
    this.toast = undefined;
  }

  showLoading() {
    this.closeToast();
    this.waits++;
    this.loading = true;
  }

  hideLoading() {
    const wait = this.waits;
    // A wait that began in the meantime is not this one's to end.
    setTimeout(() => this.waits === wait && this.endLoading(), LOADING_LINGERS);
  }

  private endLoading() {
    this.loading = false;
  }
}

export const overlay = new Overlay();

export const showToast = (text: string, options?: ToastOptions) => overlay.showToast(text, options);
export const showTipBanner = (title: string, text: string) =>
  overlay.showToast(text, { title, duration: 2000 });
export const showLoading = () => overlay.showLoading();
export const hideLoading = () => overlay.hideLoading();
