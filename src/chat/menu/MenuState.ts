import { makeAutoObservable } from 'mobx';

interface OpenMenu {
  clientMsgNo: string;
  /** The menu is shown next to this element. */
  bubble: Element;
}

/** The menu of a message. Only one menu can be open at a time. */
export class MenuState {
  current?: OpenMenu = undefined;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  toggle(clientMsgNo: string, bubble: Element): void {
    const isOpen = this.current?.clientMsgNo === clientMsgNo;
    this.current = isOpen ? undefined : { clientMsgNo, bubble };
  }

  close(): void {
    this.current = undefined;
  }
}
