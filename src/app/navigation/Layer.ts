import { makeAutoObservable, observableRef, untracked } from 'mobx';
import type { ComponentType } from 'react';

/** A page controller may do more once its page has been drawn, and tidy up when the page leaves the stack. */
export interface PageController {
  ready?(): void;
  close?(): void;
}

export type LayerKind = 'page' | 'sheet' | 'dialog';

export interface LayerOptions {
  kind: LayerKind;
  /** The route's name; sheets and dialogs have none. */
  name?: string;
  view?: ComponentType<Record<string, unknown>>;
  props?: Record<string, unknown>;
  animated?: boolean;
  /** Whether a tap beside a sheet or dialog closes it. */
  barrierCloses?: boolean;
  /** Whether the system's back button closes it. */
  backCloses?: boolean;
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
  readonly barrierCloses: boolean;
  /** Absent while the page's code is still on its way. */
  view?: ComponentType<Record<string, unknown>>;
  /** A view of it exists: closing it takes as long as its way out. */
  drawn = false;
  /** The slide or fade that brought it here has ended: what lies below can rest. */
  settled = false;
  /** Closed for everyone but the eye: it is only still sliding out. */
  closed = false;
  private readonly backHandlers: (() => void)[] = [];
  private readonly controllers = new Map<string, PageController>();
  private readonly readied = new Set<PageController>();

  constructor(
    options: LayerOptions,
    private readonly answer: (result: unknown) => void,
  ) {
    this.kind = options.kind;
    this.name = options.name;
    this.view = options.view;
    this.props = options.props ?? {};
    this.animated = options.animated ?? true;
    this.barrierCloses = options.barrierCloses ?? true;
    if (options.backCloses === false) this.backHandlers.push(() => {});
    makeAutoObservable<this, 'backHandlers' | 'controllers' | 'readied' | 'answer'>(this, {
      id: false,
      props: false,
      view: observableRef,
      backHandlers: false,
      onBack: false,
      handleBack: false,
      controllers: false,
      readied: false,
      answer: false,
      controller: false,
      ready: false,
      finish: false,
    });
  }

  /** What the system's back button does here instead of closing: the newest handler has it. */
  get onBack(): (() => void) | undefined {
    return this.backHandlers.at(-1);
  }

  handleBack(handler: () => void): () => void {
    this.backHandlers.push(handler);
    return () => {
      this.backHandlers.splice(this.backHandlers.lastIndexOf(handler), 1);
    };
  }

  attach() {
    this.drawn = true;
  }

  settle() {
    this.settled = true;
  }

  /** A finger begins to pull it away: what lies below shows again. */
  unsettle() {
    this.settled = false;
  }

  /** The controller under this key, made on first use. */
  controller<C extends object>(key: string, create: () => C): C {
    let found = this.controllers.get(key);
    if (!found) {
      found = untracked(create) as PageController;
      this.controllers.set(key, found);
    }
    return found as C;
  }

  ready(controller: PageController) {
    if (this.readied.has(controller)) return;
    this.readied.add(controller);
    controller.ready?.();
  }

  finish(result: unknown) {
    for (const controller of this.controllers.values()) controller.close?.();
    this.controllers.clear();
    this.answer(result);
  }
}
