import type { LayerOptions } from './Layer';
import type { LoadView, PageDefinition } from './page';

/** The app's pages by route. Their code loads on demand. */
export class PageRegistry {
  private readonly pages = new Map<string, PageDefinition>();
  private readonly loadedViews = new WeakMap<LoadView, LayerOptions['view']>();

  register(pages: readonly PageDefinition[]): void {
    for (const page of pages) this.pages.set(page.name, page);
  }

  has(name: string): boolean {
    return this.pages.has(name);
  }

  get(name: string): PageDefinition {
    const page = this.pages.get(name);
    if (!page) throw new Error(`No page is registered as ${name}`);
    return page;
  }

  async loadView(load: LoadView): Promise<LayerOptions['view']> {
    const { default: view } = await load();
    this.loadedViews.set(load, view);
    return view;
  }

  loadedView(load: LoadView): LayerOptions['view'] {
    return this.loadedViews.get(load);
  }

  /**
   * Loads a page's code before the user opens it. Errors are
   * ignored here, because opening the page reports them.
   */
  preload(name: string): void {
    this.loadView(this.get(name).load).catch(() => {});
  }

  /**
   * Loads the code of all pages while the browser is idle. Pages then open immediately, even offline or after
   * a newer version of the app has replaced the files on the host.
   */
  async preloadAll(): Promise<void> {
    for (const { load } of this.pages.values()) {
      if (this.loadedViews.has(load)) continue;
      await new Promise((resolve) => requestIdleCallback(resolve));
      try {
        await this.loadView(load);
      } catch {
        return;
      }
    }
  }
}
