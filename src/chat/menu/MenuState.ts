import { makeAutoObservable } from 'mobx';

/** The message whose menu is open. A chat has only one menu, so opening another one closes the first. */
export class MenuState {
  clientMsgNo?: string = undefined;
  /** The bubble that the menu is attached to. */
  anchor?: Element = undefined;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  toggle(clientMsgNo: string, anchor: Element): void {
    const isOpen = this.clientMsgNo === clientMsgNo;
    this.clientMsgNo = isOpen ? undefined : clientMsgNo;
    this.anchor = anchor;
  }

  close(): void {
    this.clientMsgNo = undefined;
  }
}
