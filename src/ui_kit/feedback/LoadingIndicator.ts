import { makeAutoObservable } from 'mobx';
import { navigator } from '@/app/navigation/Navigator';

/** The indicator stays this long after the last action has ended, so that the result can render first. */
const LINGER_MS = 800;

/**
 * Shows a spinner and blocks the page while an action is running. A page or dialog that opens in the meantime
 * isn't blocked, because it shows the action's result.
 */
export class LoadingIndicator {
  /** The id of the button that shows a spinner. Undefined if the spinner is in the middle of the page. */
  button?: string = undefined;
  private runningActions = 0;
  private isLingering = false;
  private lingerTimer?: ReturnType<typeof setTimeout>;
  /** The id of the topmost layer when the latest action started. */
  private topLayerAtStart = 0;
  /** The id of the button whose click handler is running right now. */
  private clickedButton?: string = undefined;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get isRunning(): boolean {
    return this.runningActions > 0;
  }

  get isVisible(): boolean {
    const hasNewLayer = topLayerId() > this.topLayerAtStart;
    return (this.isRunning || this.isLingering) && !hasNewLayer;
  }

  start(): void {
    if (!this.isRunning) this.button = this.clickedButton;
    this.runningActions++;
    this.topLayerAtStart = topLayerId();
  }

  end(): void {
    this.runningActions--;
    this.isLingering = true;
    clearTimeout(this.lingerTimer);
    this.lingerTimer = setTimeout(this.endLingering, LINGER_MS);
  }

  /** Runs a button's click handler. If the handler starts an action, the spinner appears in the button. */
  handleClick(buttonId: string, onClick: () => unknown): void {
    this.clickedButton = buttonId;
    try {
      onClick();
    } finally {
      this.clickedButton = undefined;
    }
  }

  /** Call this when a button is removed. Its spinner then moves to the middle of the page. */
  forgetButton(buttonId: string): void {
    if (this.button === buttonId) this.button = undefined;
  }

  private endLingering(): void {
    this.isLingering = false;
  }
}

const topLayerId = () => navigator.top?.id ?? 0;
