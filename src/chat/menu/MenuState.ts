import { makeAutoObservable, observableRef } from 'mobx';

/** Where a bubble stands, in pixels. */
export interface Anchor {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The menu of a message. There is one for the whole chat, so that opening it elsewhere closes it here. */
export class MenuState {
  clientMsgNo?: string = undefined;
  anchor?: Anchor = undefined;

  constructor() {
    makeAutoObservable(this, { anchor: observableRef });
  }

  toggle(clientMsgNo: string, anchor: Anchor): void {
    const isOpen = this.clientMsgNo === clientMsgNo;
    this.clientMsgNo = isOpen ? undefined : clientMsgNo;
    this.anchor = anchor;
  }

  close(): void {
    this.clientMsgNo = undefined;
  }
}
