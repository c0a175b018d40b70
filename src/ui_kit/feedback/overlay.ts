import { makeAutoObservable } from 'mobx';
import { navigator } from '@/app/navigation/Navigator';

interface ToastOptions {
  /** In milliseconds, while somebody looks. */
  duration?: number;
  /** Keeps touches from the page: the first tap, wherever it falls, only closes the message. */
  modal?: boolean;
  /** Makes it a notice at the bottom of the screen. */
  title?: string;
}

interface Toast extends ToastOptions {
  text: string;
}

/** The sign goes a little later than the work ends: what that brought can be drawn first. */
const LOADING_LINGERS = 800;

/**
 * The one thing above all pages: a short message, or the sign that everything waits. Each takes the other's place. The
 * page beneath is out of reach while the sign is there, or a message during the work; a new page or dialog is not: it
 * is what the user waited for.
 */
class Overlay {
  toast?: Toast;
  /** Works that the user waits for. */
  private works = 0;
  /** The button whose tap began the first of them. */
  private button?: string;
  /** The one whose tap is dealt with just now. */
  private tapped?: string;
  private lingers = false;
  private lingerTimer?: ReturnType<typeof setTimeout>;
  /** The newest layer when the last of them began. */
  private newest = 0;
  private toastTimer?: ReturnType<typeof setTimeout>;
  private isSeen = true;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  showToast(text: string, { duration = 3000, modal = false, title }: ToastOptions = {}) {
    this.closeToast();
    this.toast = { text, duration, modal, title };
    this.timeToast();
  }

  /** Whoever has put the phone away while a post goes up reads when he is back that it didn't. */
  resumeToast(): () => void {
    this.isSeen = true;
    this.timeToast();
    return () => {
      this.isSeen = false;
    };
  }

  closeToast() {
    clearTimeout(this.toastTimer);
    this.toastTimer = undefined;
    this.toast = undefined;
  }

  /** What a tap on a button begins shows in that button, and not as a sign in the middle of the page. */
  trackButton(button: string, begin: () => unknown) {
    this.tapped = button;
    try {
      begin();
    } finally {
      this.tapped = undefined;
    }
  }

  /** The button is gone. */
  forgetButton(button: string) {
    if (this.button === button) this.button = undefined;
  }

  showLoading() {
    this.closeToast();
    if (!this.isWorking) this.button = this.tapped;
    this.works++;
    this.newest = newestLayer();
  }

  hideLoading() {
    this.works--;
    this.lingers = true;
    clearTimeout(this.lingerTimer);
    this.lingerTimer = setTimeout(this.endLingering, LOADING_LINGERS);
  }

  get isWorking(): boolean {
    return this.works > 0;
  }

  private get isWaiting(): boolean {
    return !this.toast && (this.isWorking || this.lingers) && newestLayer() <= this.newest;
  }

  get busyButton(): string | undefined {
    return this.isWaiting ? this.button : undefined;
  }

  get showsLoading(): boolean {
    return this.isWaiting && this.button === undefined;
  }

  get isBlocking(): boolean {
    return this.isWaiting || (this.toast !== undefined && (this.isWorking || this.toast.modal === true));
  }

  private timeToast() {
    if (this.toast && this.isSeen) this.toastTimer ??= setTimeout(this.closeToast, this.toast.duration);
  }

  private endLingering() {
    this.lingers = false;
  }
}

const newestLayer = () => navigator.top?.id ?? 0;

export const overlay = new Overlay();

export const showToast = (text: string, options?: ToastOptions) => overlay.showToast(text, options);
export const showTipBanner = (title: string, text: string) =>
  overlay.showToast(text, { title, duration: 2000 });
export const showLoading = () => overlay.showLoading();
export const hideLoading = () => overlay.hideLoading();
