import { makeAutoObservable, untracked } from 'mobx';
import type { ComponentType } from 'react';
import { ControllerLifecycle } from './ControllerLifecycle';

/** Ends something that goes on by itself: a listener, a reaction, a timer. */
export type Disposer = () => unknown;

/** What a page's controller may have besides what its view asks of it. Its constructor only puts it together. */
export interface PageController {
  /**
   * Its work begins: the page has been drawn, for the first time. What it listens to from here on it answers with,
   * as in `return [reaction(…), device.lifecycle.listen(…)]`: that ends with the page.
   */
  ready?(): unknown;
  /**
   * The page can be seen: now, and whenever what lay over it is gone. What this answers with runs as soon as another
   * page covers it, and when it is left: cameras and microphones belong here.
   */
  onVisible?(): Disposer | undefined;
  /** Whoever was sent here again is back on it: with these props, perhaps for something else than before. */
  onReopen?(props: Record<string, unknown>): unknown;
  /** The page has left the stack. */
  close?(): unknown;
}

/** A viewer covers the screen like a page, but what lies beneath shows while its picture comes and goes. */
export type LayerKind = 'page' | 'sheet' | 'dialog' | 'viewer';

export interface LayerOptions {
  kind: LayerKind;
  /** The route's name; sheets and dialogs have none. */
  name?: string;
  view?: ComponentType<Record<string, unknown>>;
  props?: Record<string, unknown>;
  animated?: boolean;
  /** Whether a tap beside a sheet or dialog closes it. */
  barrierDismissible?: boolean;
  /** Whether the system's back button closes it. */
  closesOnBack?: boolean;
}

let lastId = 0;

/**
 * One thing on the screen's stack: a page, a sheet or a dialog. It owns the controllers that its view asked for,
 * so that they live exactly as long as it does, however often the view is hidden and shown again.
 */
export class Layer {
  readonly id = ++lastId;
  readonly kind: LayerKind;
  readonly name?: string;
  readonly props: Record<string, unknown>;
  readonly animated: boolean;
  readonly barrierDismissible: boolean;
  /** Only its own buttons close it. */
  readonly requiresAnswer: boolean;
  /** Absent while the page's code is still on its way. */
  view?: ComponentType<Record<string, unknown>>;
  /** A view of it exists: closing it takes as long as its way out. */
  isMounted = false;
  /** The slide or fade that brought it here has ended: what lies below can rest. */
  isSettled = false;
  /** Closed for everyone but the eye: it is only still sliding out. */
  isClosed = false;
  /** The way out, which asks whether what was made here may be lost: whoever leads the user away has to go through it. */
  confirmLeave?: () => unknown;
  private pulls = 0;
  private readonly backHandlers: (() => unknown)[] = [];
  private readonly controllers = new Map<string, ControllerLifecycle>();
  private readonly leaving = new AbortController();

  constructor(
    options: LayerOptions,
    private readonly answer: (result: unknown) => void,
  ) {
    this.kind = options.kind;
    this.name = options.name;
    this.view = options.view;
    this.props = options.props ?? {};
    this.animated = options.animated ?? true;
    this.barrierDismissible = options.barrierDismissible ?? true;
    if (options.closesOnBack === false) this.backHandlers.push(() => {});
    this.requiresAnswer = !this.barrierDismissible && options.closesOnBack === false;
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Aborted once it has left the stack: what comes after a wait concerns nobody here any more. */
  get signal(): AbortSignal {
    return this.leaving.signal;
  }

  /** What the system's back button does here instead of closing: what was opened last has it first, the way out last. */
  get onBack(): (() => unknown) | undefined {
    return this.backHandlers.at(-1) ?? this.confirmLeave;
  }

  addBackHandler(handler: () => unknown): () => void {
    this.backHandlers.push(handler);
    return () => {
      this.backHandlers.splice(this.backHandlers.lastIndexOf(handler), 1);
    };
  }

  onMounted() {
    this.isMounted = true;
  }

  settle() {
    this.isSettled = this.pulls === 0;
  }

  /** A finger begins to pull it away, perhaps while it still comes: what lies below shows until all is back. */
  startDrag() {
    this.pulls++;
    this.isSettled = false;
  }

  endDrag() {
    this.pulls--;
    this.settle();
  }

  /**
   * The one controller of a part of it, made when its view is first drawn. A view that failed and is tried again
   * finds it as it was. Most layers are of one part; the root screen has one for each tab.
   */
  controller<C extends object>(part: string, create: () => C): C {
    const life = this.controllers.get(part) ?? new ControllerLifecycle(untracked(create));
    this.controllers.set(part, life);
    return life.controller as C;
  }

  /** A view has been drawn that reads the part's controller. Answers with what to call when it is gone. */
  mountView(part: string): () => void {
    return this.controllers.get(part)!.show(this.isClosed);
  }

  reopen(props: Record<string, unknown>) {
    for (const { controller } of this.controllers.values()) controller.onReopen?.(props);
  }

  finish(result: unknown) {
    this.leaving.abort();
    for (const life of this.controllers.values()) life.end();
    this.answer(result);
  }
}
