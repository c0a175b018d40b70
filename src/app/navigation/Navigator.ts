import { makeAutoObservable, observableShallow, runInAction } from 'mobx';
import { Layer, type LayerOptions } from './Layer';
import { PageRegistry } from './PageRegistry';
import type { LoadView } from './page';
import { perCallerRoutes, type RouteName, routeIdArguments } from './routeTable';

export interface PageOptions {
  /** Replaces the current page if it has the same route, for example to show another post. */
  replaceCurrent?: boolean;
}

/** Why a page doesn't open. */
export type OpenFailure =
  /** The route isn't registered. */
  | 'notFound'
  /** The page's code couldn't be loaded. The user stays on the current page. */
  | 'loadFailed'
  /**
   * All pages were about to be replaced, but the new page's code couldn't be loaded. The user can only retry.
   */
  | 'replaceFailed'
  /** Teen mode locks the page. */
  | 'locked';

/**
 * The stack of all open pages, sheets, dialogs and viewers. It has no
 * access to the DOM: `LayerStack` renders it, and tests run it in Node.
 */
export class Navigator {
  /** From bottom to top, including closed layers whose exit animation is still running. */
  layers: Layer[] = [];
  showOpenFailure: (why: OpenFailure) => void = () => {};
  /** Whether the page is locked at the moment, for example by teen mode. */
  isLocked: (name: string) => boolean = () => false;
  readonly pages = new PageRegistry();
  /** Counts the calls of `replaceAll`. Only the latest one takes effect. */
  private lastReplacement = 0;

  constructor() {
    makeAutoObservable(this, { layers: observableShallow, isLocked: false }, { autoBind: true, deep: false });
  }

  get openLayers(): Layer[] {
    return this.layers.filter((layer) => !layer.isClosed);
  }

  get top(): Layer | undefined {
    return this.openLayers.at(-1);
  }

  get currentRouteName(): string {
    return this.openLayers.findLast((layer) => layer.kind === 'page')?.name ?? '';
  }

  /**
   * True while a layer is open that only its own buttons can close,
   * such as a forced update. Nothing else may open above it.
   */
  get isBlocked(): boolean {
    return this.openLayers.some(({ requiresAnswer }) => requiresAnswer);
  }

  /**
   * Whether a page or a full-screen viewer is open above the layer. The layer itself may still be rendered,
   * for example while the user drags the page above it away.
   */
  isCovered(layer: Layer): boolean {
    return this.above(layer).some(({ kind }) => kind === 'viewer' || kind === 'page');
  }

  /**
   * Opens a page and resolves with its result when it closes. If a page with the same route and id is already
   * open, the user returns to that page instead.
   */
  async openPage(
    name: string,
    args: Record<string, unknown> = {},
    { replaceCurrent = false }: PageOptions = {},
  ): Promise<unknown> {
    const page = this.pages.get(name);
    if (this.isLocked(name)) {
      this.showOpenFailure('locked');
      return undefined;
    }
    const { load, animated } = page;
    const props: Record<string, unknown> = { ...page.defaults, ...args };
    const openPage = this.findOpenPage(page.name, props);
    if (openPage) {
      void this.returnToPage(openPage, props);
      return undefined;
    }
    if (replaceCurrent && this.currentRouteName === name) this.closePage();
    return this.openLazy({ kind: 'page', name, props, animated }, load);
  }

  /**
   * Opens the layer immediately and loads its view afterwards, so that a double tap can't open two layers.
   */
  async openLazy(options: LayerOptions, load: LoadView): Promise<unknown> {
    // If the view's code has already loaded, the view renders immediately.
    const { layer, result } = this.push({ ...options, view: this.pages.loadedView(load) });
    if (layer.view) return result;
    try {
      const view = await this.pages.loadView(load);
      runInAction(() => {
        layer.view = view;
      });
    } catch (error) {
      // If the user has closed the layer in the meantime, they don't need to see the error.
      const isStillOpen = !layer.isClosed;
      this.close(layer);
      if (isStillOpen) this.showOpenFailure('loadFailed');
      throw error;
    }
    return result;
  }

  /**
   * Loads code and then opens a layer with it. Does nothing if the user has opened or closed another layer in
   * the meantime, for example with a double tap.
   */
  async loadThenOpen<Code>(load: () => Promise<Code>, open: (code: Code) => unknown): Promise<void> {
    const { top } = this;
    const code = await load().catch((error) => {
      if (this.top === top) this.showOpenFailure('loadFailed');
      throw error;
    });
    if (this.top === top) await open(code);
  }

  openLayer(options: LayerOptions): Promise<unknown> {
    return this.push(options).result;
  }

  /**
   * Replaces all open layers with one page: at start-up, after a login and after a logout. Callers that wait
   * for the result of a closed layer get `undefined`. If two calls overlap, only the later one takes effect.
   */
  async replaceAll(name: string, props: Record<string, unknown> = {}): Promise<void> {
    const page = this.pages.get(name);
    const replacement = ++this.lastReplacement;
    // The old page stays visible until the new page's code has loaded.
    const view = await this.pages.loadView(page.load).catch((error) => {
      if (replacement === this.lastReplacement) this.showOpenFailure('replaceFailed');
      throw error;
    });
    if (replacement === this.lastReplacement)
      this.replace({ kind: 'page', name, view, props: { ...page.defaults, ...props } });
  }

  private replace(options: LayerOptions) {
    const old = this.openLayers;
    const visiblePage = old.findLast(({ kind, isMounted }) => kind === 'page' && isMounted);
    // The first page after the splash screen appears without an animation.
    const animated = visiblePage !== undefined && visiblePage.name !== '/other_splash';
    const { layer } = this.push({ ...options, animated });
    for (const other of old) this.close(other);
    // The visible page stays until the new page has covered it. All other layers disappear immediately.
    this.layers = animated ? [visiblePage, layer] : [layer];
  }

  close(layer: Layer | undefined = this.top, result?: unknown) {
    if (!layer || layer.isClosed) return;
    layer.close(result);
    if (!layer.isMounted || !layer.animated) this.removeLayer(layer);
  }

  /** Closes the current page and the sheets and dialogs above it. */
  closePage() {
    const page = this.openLayers.findLast((layer) => layer.kind === 'page');
    for (const layer of this.openLayers.reverse()) {
      this.close(layer);
      if (layer === page) return;
    }
  }

  returnToRoot() {
    this.closeAbove(this.openLayers[0]!);
  }

  /**
   * Handles the system's back button or gesture. The topmost layer can override what happens. The last page
   * is never closed.
   */
  back() {
    const { top } = this;
    if (top?.onBack) top.onBack();
    else if (top?.closesOnBack && this.openLayers.length > 1) this.close(top);
  }

  /**
   * Handles the Escape key. It closes sheets, dialogs, viewers and panels inside a page, but never a page: on
   * some pages, going back logs the user out.
   */
  escape() {
    const { top } = this;
    if (top?.kind === 'page') {
      if (top.onBack !== top.confirmLeave) top.onBack?.();
    } else if (top?.barrierDismissible && !top.onBack) {
      // Like a tap outside, Escape also closes dialogs that ignore the back button.
      this.close(top);
    } else {
      this.back();
    }
  }

  /** Call this when the exit animation has ended. */
  removeLayer(layer: Layer) {
    this.layers = this.layers.filter((other) => other !== layer);
  }

  /** Returns the open page with the same route and, if the route has an id, the same id. */
  private findOpenPage(name: RouteName, props: Record<string, unknown>): Layer | undefined {
    const idArguments = [routeIdArguments[name] ?? []].flat();
    // If a page returns a result to its caller, other callers can't reuse the page. Only the topmost page can
    // be reused, because a double tap must not open it twice.
    const candidates = perCallerRoutes.includes(name) ? this.openLayers.slice(-1) : this.openLayers;
    return candidates.findLast(
      (layer) =>
        layer.name === name && idArguments.every((argument) => layer.props[argument] === props[argument]),
    );
  }

  /** Closes all layers above the page. If one of them has unsaved input, the user has to confirm first. */
  private async returnToPage(page: Layer, props: Record<string, unknown>): Promise<void> {
    const unsaved = this.above(page).findLast(({ confirmLeave }) => confirmLeave);
    if (unsaved) {
      await unsaved.confirmLeave!();
      if (unsaved.isClosed && !page.isClosed) await this.returnToPage(page, props);
      return;
    }
    this.closeAbove(page);
    page.reopen(props);
  }

  private above(layer: Layer) {
    return this.openLayers.slice(this.openLayers.indexOf(layer) + 1);
  }

  /**
   * Closes all layers above this one. Only the visible ones animate: the topmost page and the layers above
   * it.
   */
  private closeAbove(layer: Layer) {
    // Includes layers that the user has just agreed to leave: they are closed, but still in `layers`.
    const above = this.layers.slice(this.layers.indexOf(layer) + 1);
    const visiblePageIndex = above.findLastIndex(({ kind }) => kind === 'page');
    for (const [index, other] of above.entries()) {
      this.close(other);
      if (index < visiblePageIndex) this.removeLayer(other);
    }
  }

  private push(options: LayerOptions) {
    let onClosed!: (result: unknown) => void;
    const result = new Promise<unknown>((resolve) => {
      onClosed = resolve;
    });
    const layer = new Layer(options, onClosed);
    this.layers.push(layer);
    return { layer, result };
  }
}

export const navigator = new Navigator();
