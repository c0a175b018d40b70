import { makeAutoObservable, observableShallow, runInAction } from 'mobx';
import { Layer, type LayerOptions } from './Layer';
import type { LoadView, PageDefinition } from './page';
import { perCallerRoutes, routeIdArguments } from './routeTable';

export interface PageOptions {
  /** A page of the same route makes way: the new one shows another post or person. */
  replaceCurrent?: boolean;
}

/**
 * Why a page doesn't open: there is none of this name, its code didn't arrive, or it is locked. The user is stuck when he
 * has no other.
 */
export type OpenFailure = 'notFound' | 'loadFailed' | 'replaceFailed' | 'locked';

/**
 * The stack of everything on the screen, from the first page to the topmost dialog. It knows nothing of the DOM:
 * `LayerStack` draws it, tests drive it in Node.
 */
export class Navigator {
  /** From bottom to top; layers that are closed but still sliding out are among them. */
  layers: Layer[] = [];
  showOpenFailure: (why: OpenFailure) => void = () => {};
  /** Which pages are closed to the user for now, on whatever way he comes. */
  isLocked: (name: string) => boolean = () => false;
  private pages = new Map<string, PageDefinition>();
  /** Those whose code has been loaded. */
  private readonly views = new WeakMap<LoadView, LayerOptions['view']>();
  /** Counts how often all pages were to be replaced. */
  private lastTurn = 0;

  constructor() {
    makeAutoObservable(this, { layers: observableShallow, isLocked: false }, { autoBind: true, deep: false });
  }

  /** Pages open only once they are registered, each subsystem's list by `app/`. */
  register(pages: readonly PageDefinition[]) {
    for (const page of pages) this.pages.set(page.name, page);
  }

  hasPage(name: string) {
    return this.pages.has(name);
  }

  /** Has a page's code there before the first tap that opens it. Opening it tells what went wrong. */
  preload(name: string) {
    this.load(this.pages.get(name)!.load).catch(() => {});
  }

  /**
   * Has all code there whenever nothing else is to do: every page then opens with its tap, also without a network or
   * when the host has a newer app by then.
   */
  async preloadAll(): Promise<void> {
    for (const { load } of this.pages.values()) {
      if (this.views.has(load)) continue;
      await new Promise((resolve) => requestIdleCallback(resolve));
      try {
        await this.load(load);
      } catch {
        return;
      }
    }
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

  /** Something stands there that only its own buttons close: an update, a ban, a question. Nothing else may come over it. */
  get isBlocked(): boolean {
    return this.openLayers.some(({ requiresAnswer }) => requiresAnswer);
  }

  /** Such a page may be drawn all the same, under a photo or while a finger pulls at what lies over it. */
  isCovered(layer: Layer): boolean {
    return this.above(layer).some(({ kind }) => kind === 'viewer' || kind === 'page');
  }

  /**
   * Opens a page and answers with what it returns when it closes. Each thing has one page: whoever comes to one that
   * is open goes back to it.
   */
  async openPage(
    name: string,
    given: Record<string, unknown> = {},
    { replaceCurrent = false }: PageOptions = {},
  ): Promise<unknown> {
    const page = this.pages.get(name);
    if (!page) throw new Error(`No page is registered as ${name}`);
    if (this.isLocked(name)) {
      this.showOpenFailure('locked');
      return undefined;
    }
    const { load, animated } = page;
    const props: Record<string, unknown> = { ...page.defaults, ...given };
    const subject = routeIdArguments[page.name];
    const isSame = (layer: Layer) =>
      layer.name === name && (!subject || layer.props[subject] === props[subject]);
    // A second tap still finds the one that the first has opened.
    const reached = perCallerRoutes.includes(page.name) ? this.openLayers.slice(-1) : this.openLayers;
    const there = reached.findLast(isSame);
    if (there) {
      void this.returnTo(there, props);
      return undefined;
    }
    if (replaceCurrent && this.currentRouteName === name) this.closePage();
    return this.openLazy({ kind: 'page', name, props, animated }, load);
  }

  /** The layer is there at once, so that a second tap finds nothing to open; what it shows follows. */
  async openLazy(options: LayerOptions, load: LoadView): Promise<unknown> {
    // A page whose code is there is drawn with the tap that opens it.
    const { layer, result } = this.push({ ...options, view: this.views.get(load) });
    if (layer.view) return result;
    try {
      const view = await this.load(load);
      runInAction(() => {
        layer.view = view;
      });
    } catch (error) {
      // Who has gone back meanwhile no longer waits for it.
      const isAwaited = !layer.isClosed;
      this.close(layer);
      if (isAwaited) this.showOpenFailure('loadFailed');
      throw error;
    }
    return result;
  }

  /**
   * Opens what comes with a tap and has no page of its own. Whoever waits for its code hears when it doesn't arrive; who
   * has gone on meanwhile, or tapped twice, doesn't wait for it.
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
   * Makes a page the only one: after a login, a logout, a start. What was open closes without a result. Whoever is sent
   * elsewhere while its code is on its way goes there.
   */
  async replaceAll(name: string, props: Record<string, unknown> = {}): Promise<void> {
    const page = this.pages.get(name);
    if (!page) throw new Error(`No page is registered as ${name}`);
    const turn = ++this.lastTurn;
    // Its code comes first, so that the old page stays until the new one can be seen.
    const view = await this.load(page.load).catch((error) => {
      if (turn === this.lastTurn) this.showOpenFailure('replaceFailed');
      throw error;
    });
    if (turn === this.lastTurn)
      this.replace({ kind: 'page', name, view, props: { ...page.defaults, ...props } });
  }

  private replace(options: LayerOptions) {
    const old = this.openLayers;
    const seen = old.findLast(({ kind, isMounted }) => kind === 'page' && isMounted);
    // From the splash picture to the first page nothing moves.
    const animated = seen !== undefined && seen.name !== '/other_splash';
    const { layer } = this.push({ ...options, animated });
    for (const other of old) this.close(other);
    // What the user saw makes way under the new page. All else is gone: nothing moves there that could end.
    this.layers = animated ? [seen, layer] : [layer];
  }

  close(layer: Layer | undefined = this.top, result?: unknown) {
    if (!layer || layer.isClosed) return;
    layer.isClosed = true;
    layer.finish(result);
    if (!layer.isMounted || !layer.animated) this.removeLayer(layer);
  }

  /** Takes the current page away together with the sheets and dialogs over it. */
  closePage() {
    const page = this.openLayers.findLast((layer) => layer.kind === 'page');
    for (const layer of this.openLayers.reverse()) {
      this.close(layer);
      if (layer === page) return;
    }
  }

  /** Back to the first page. */
  closeOthers() {
    this.closeAbove(this.openLayers[0]!);
  }

  /** The system's back button or gesture: the topmost layer decides, the last page stays. */
  back() {
    const { top } = this;
    if (top?.onBack) top.onBack();
    else if (this.openLayers.length > 1) this.close(top);
  }

  /** The keyboard's way back from what lies over a page or is open on it. It leaves no page: some would log out. */
  escape() {
    const { top } = this;
    if (top?.kind !== 'page') this.back();
    else if (top.onBack !== top.confirmLeave) top.onBack?.();
  }

  /** The layer has left the eye as well. */
  removeLayer(layer: Layer) {
    this.layers = this.layers.filter((other) => other !== layer);
  }

  /** Somebody who is writing above it is asked first, and goes on once he has left that. */
  private async returnTo(page: Layer, props: Record<string, unknown>): Promise<void> {
    const asking = this.above(page).findLast(({ confirmLeave }) => confirmLeave);
    if (asking) {
      await asking.confirmLeave!();
      if (asking.isClosed && !page.isClosed) await this.returnTo(page, props);
      return;
    }
    this.closeAbove(page);
    page.reopen(props);
  }

  private above(layer: Layer) {
    return this.openLayers.slice(this.openLayers.indexOf(layer) + 1);
  }

  /** Only what the user sees moves away: the topmost page, and what lies over it. */
  private closeAbove(layer: Layer) {
    // What its user has just agreed to leave is among them.
    const above = this.layers.slice(this.layers.indexOf(layer) + 1);
    const seen = above.findLastIndex(({ kind }) => kind === 'page');
    for (const [index, other] of above.entries()) {
      this.close(other);
      if (index < seen) this.removeLayer(other);
    }
  }

  private async load(load: LoadView) {
    const { default: view } = await load();
    this.views.set(load, view);
    return view;
  }

  private push(options: LayerOptions) {
    let answer!: (result: unknown) => void;
    const result = new Promise<unknown>((resolve) => {
      answer = resolve;
    });
    const layer = new Layer(options, answer);
    this.layers.push(layer);
    return { layer, result };
  }
}

export const navigator = new Navigator();
