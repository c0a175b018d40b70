import { makeAutoObservable } from 'mobx';

/** The menu of a message. There is one for the whole chat, so that opening it elsewhere closes it here. */
export class MenuState {
  clientMsgNo?: string = undefined;
  /** The bubble. */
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
