import { makeAutoObservable, observableShallow, runInAction } from 'mobx';
import { Layer, type LayerOptions } from './Layer';
import type { PageDefinition } from './page';

/**
 * The stack of everything on the screen, from the first page to the topmost dialog. It knows nothing of the DOM:
 * `LayerStack` draws it, tests drive it in Node.
 */
export class Navigator {
  /** From bottom to top; layers that are closed but still sliding out are among them. */
  layers: Layer[] = [];
  /** Says to the user why a page doesn't open: there is none of this name, its code didn't arrive, or it is locked. */
  tellUnopened: (why: 'unknown' | 'unloaded' | 'locked') => void = () => {};
  /** Which pages are closed to the user for now, on whatever way he comes. */
  isLocked: (name: string) => boolean = () => false;
  private pages = new Map<string, PageDefinition>();
  /** Those whose code has been loaded. */
  private readonly views = new Map<string, LayerOptions['view']>();

  constructor() {
    makeAutoObservable(this, { layers: observableShallow }, { autoBind: true, deep: false });
  }

  /** Pages open only once they are registered, each subsystem's list by `app/`. */
  register(pages: readonly PageDefinition[]) {
    for (const page of pages) {
      this.pages.set(page.name, page);
      this.views.delete(page.name);
    }
  }

  knows(name: string) {
    return this.pages.has(name);
  }

  /** Has a page's code there before the first tap that opens it. Opening it tells what went wrong. */
  preload(name: string) {
    this.load(name).catch(() => {});
  }

  /**
   * Has all code there whenever nothing else is to do: every page then opens with its tap, also without a network or
   * when the host has a newer app by then.
   */
  async preloadAll(): Promise<void> {
    for (const name of this.pages.keys()) {
      if (this.views.has(name)) continue;
      await new Promise((resolve) => requestIdleCallback(resolve));
      try {
        await this.load(name);
      } catch {
        return;
      }
    }
  }

  get open(): Layer[] {
    return this.layers.filter((layer) => !layer.closed);
  }

  get top(): Layer | undefined {
    return this.open.at(-1);
  }

  get currentRouteName(): string {
    return this.open.findLast((layer) => layer.kind === 'page')?.name ?? '';
  }

  /** Opens a page and answers with what it returns when it closes. */
  async openPage(name: string, props: Record<string, unknown> = {}): Promise<unknown> {
    const page = this.pages.get(name);
    if (!page) throw new Error(`No page is registered as ${name}`);
    if (this.isLocked(name)) {
      this.tellUnopened('locked');
      return undefined;
    }
    const { layer, result } = this.push({
      kind: 'page',
      name,
      // A page whose code is there is drawn with the tap that opens it.
      view: this.views.get(name),
      props: { ...page.defaults, ...props },
      animated: page.animated,
    });
    if (layer.view) return result;
    try {
      const view = await this.load(name);
      runInAction(() => {
        layer.view = view;
      });
    } catch (error) {
      this.close(layer);
      throw error;
    }
    return result;
  }

  openLayer(options: LayerOptions): Promise<unknown> {
    return this.push(options).result;
  }

  /** Makes a page the only one: after a login, a logout, a start. What was open closes without a result. */
  async replaceAll(name: string, props: Record<string, unknown> = {}): Promise<void> {
    const old = this.open;
    const seen = old.findLast(({ kind, drawn }) => kind === 'page' && drawn);
    // From the splash picture to the first page nothing moves.
    const animated = seen !== undefined && seen.name !== '/other_splash';
    const page = this.pages.get(name);
    if (!page) throw new Error(`No page is registered as ${name}`);
    // Its code comes first, so that the old page stays until the new one can be seen.
    const view = await this.load(name);
    runInAction(() => {
      const { layer } = this.push({
        kind: 'page',
        name,
        view,
        props: { ...page.defaults, ...props },
        animated,
      });
      for (const other of old) this.close(other);
      // What the user saw makes way under the new page. All else is gone: nothing moves there that could end.
      this.layers = animated ? [seen, layer] : [layer];
    });
  }

  close(layer: Layer | undefined = this.top, result?: unknown) {
    if (!layer || layer.closed) return;
    layer.closed = true;
    layer.finish(result);
    if (!layer.drawn || !layer.animated) this.drop(layer);
  }

  /** Takes the current page away together with the sheets and dialogs over it. */
  closePage() {
    const page = this.open.findLast((layer) => layer.kind === 'page');
    for (const layer of this.open.reverse()) {
      this.close(layer);
      if (layer === page) return;
    }
  }

  /** Back to the first page: only what the user sees slides away. */
  closeOthers() {
    const { top } = this;
    for (const layer of this.open.slice(1).reverse()) {
      this.close(layer);
      if (layer !== top) this.drop(layer);
    }
  }

  /** The system's back button or gesture: the topmost layer decides, the last page stays. */
  back() {
    const { top } = this;
    if (top?.onBack) top.onBack();
    else if (this.open.length > 1) this.close(top);
  }

  /** The layer has left the eye as well. */
  drop(layer: Layer) {
    this.layers = this.layers.filter((other) => other !== layer);
  }

  private async load(name: string) {
    const { default: view } = await this.pages.get(name)!.load();
    this.views.set(name, view);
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
