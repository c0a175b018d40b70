import { makeAutoObservable, untracked } from 'mobx';
import type { ComponentType } from 'react';
import { ControllerLifecycle } from './ControllerLifecycle';

/** Removes a listener, a reaction or a timer. */
export type Disposer = () => unknown;

/** The lifecycle of a page's controller. Requests and listeners start in `ready`, not in the constructor. */
export interface PageController {
  /**
   * Runs once, after the page has first rendered. The returned disposers run when the page is closed, as in
   * `return [reaction(…), device.lifecycle.listen(…)]`.
   */
  ready?(): readonly Disposer[] | Promise<void> | void;
  /**
   * Runs whenever the page becomes visible: when it opens and when the page above it closes. The returned
   * disposer runs when the page is covered or closed. Use this for cameras and microphones.
   */
  onVisible?(): Disposer | undefined;
  /**
   * Runs when the user opens the page again while it is
   * still open. The props can differ from the previous ones.
   */
  onReopen?(props: Record<string, unknown>): unknown;
  close?(): unknown;
}

/**
 * A viewer covers the screen like a page, but the page below stays visible while the viewer opens and closes.
 */
export type LayerKind = 'page' | 'sheet' | 'dialog' | 'viewer';

export interface LayerOptions {
  kind: LayerKind;
  /** The route's name. Only pages have one. */
  name?: string;
  view?: ComponentType<Record<string, unknown>>;
  props?: Record<string, unknown>;
  animated?: boolean;
  /** Whether a tap outside a sheet or dialog closes it. */
  barrierDismissible?: boolean;
  closesOnBack?: boolean;
}

let lastId = 0;

/**
 * A page, sheet, dialog or viewer on the navigator's stack. It owns the controllers of its views, so that
 * they live until the layer is closed, even while its views are hidden.
 */
export class Layer {
  readonly id = ++lastId;
  readonly kind: LayerKind;
  readonly name?: string;
  readonly props: Record<string, unknown>;
  readonly animated: boolean;
  readonly barrierDismissible: boolean;
  readonly closesOnBack: boolean;
  /** Undefined until the page's code has loaded. */
  view?: ComponentType<Record<string, unknown>>;
  /**
   * Whether the view has been rendered. If so, the closed layer
   * stays on the stack until its exit animation has ended.
   */
  isMounted = false;
  /**
   * Whether the enter animation has ended and the user isn't
   * dragging the layer. The layers below can then be hidden.
   */
  isSettled = false;
  /** Whether the layer was closed. Its exit animation may still be running. */
  isClosed = false;
  /**
   * Asks the user whether to discard unsaved input, and then closes the layer. Code that leaves the layer
   * calls this function instead of closing the layer itself.
   */
  confirmLeave?: () => unknown;
  private activeDrags = 0;
  private readonly backHandlers = new Set<() => unknown>();
  private readonly controllers = new Map<string, ControllerLifecycle>();
  private readonly abortController = new AbortController();

  constructor(
    options: LayerOptions,
    private readonly onClosed: (result: unknown) => void,
  ) {
    this.kind = options.kind;
    this.name = options.name;
    this.view = options.view;
    this.props = options.props ?? {};
    this.animated = options.animated ?? true;
    this.barrierDismissible = options.barrierDismissible ?? true;
    this.closesOnBack = options.closesOnBack ?? true;
    // `onBack` isn't a computed value, because `backHandlers` isn't observable.
    makeAutoObservable(this, { onBack: false }, { autoBind: true, deep: false });
  }

  /** Whether only the layer's own buttons can close it. */
  get requiresAnswer(): boolean {
    return !this.barrierDismissible && !this.closesOnBack;
  }

  /**
   * Aborted when the layer is closed. Code that waits for a response checks the signal before it continues.
   */
  get signal(): AbortSignal {
    return this.abortController.signal;
  }

  /**
   * What the system's back button does instead of closing the layer: the handler that was added last, or
   * `confirmLeave` if there is none.
   */
  get onBack(): (() => unknown) | undefined {
    return [...this.backHandlers].at(-1) ?? this.confirmLeave;
  }

  addBackHandler(handler: () => unknown): () => void {
    // If two callers add the same function, each of them removes only their own entry.
    const entry = () => handler();
    this.backHandlers.add(entry);
    return () => this.backHandlers.delete(entry);
  }

  onMounted() {
    this.isMounted = true;
  }

  settle() {
    this.isSettled = this.activeDrags === 0;
  }

  /**
   * Keeps the layers below visible until all drags have ended, even if a drag begins during the enter
   * animation.
   */
  startDrag() {
    this.activeDrags++;
    this.isSettled = false;
  }

  endDrag() {
    this.activeDrags--;
    this.settle();
  }

  /**
   * The controller of one part of the layer, created when the part's view is first
   * rendered. If the view fails and is rendered again, it gets the same controller. Most
   * layers have one part; the root screen has one for each tab.
   */
  controller<C extends object>(part: string, create: () => C): C {
    const lifecycle = this.controllers.get(part) ?? new ControllerLifecycle(untracked(create));
    this.controllers.set(part, lifecycle);
    return lifecycle.controller as C;
  }

  /**
   * Call this after a view that uses the part's controller has rendered, and call the returned function when
   * the view unmounts.
   */
  mountView(part: string): () => void {
    return this.controllers.get(part)!.mount(this.isClosed);
  }

  reopen(props: Record<string, unknown>) {
    for (const { controller } of this.controllers.values()) controller.onReopen?.(props);
  }

  /** Only the navigator calls this method, because it also has to remove the layer from its stack. */
  close(result: unknown) {
    this.isClosed = true;
    this.abortController.abort();
    for (const lifecycle of this.controllers.values()) lifecycle.end();
    this.onClosed(result);
  }
}
