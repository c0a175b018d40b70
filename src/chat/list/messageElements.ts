/** The `data-testid` of a message's row in the message list. */
export const rowTestId = (clientMsgNo: string) => `message_bubble_${clientMsgNo}`;

/** Returns the row of a message, or null if the list doesn't render the message at the moment. */
export const findRow = (parent: ParentNode, clientMsgNo: string) =>
  parent.querySelector(`[data-testid="${rowTestId(clientMsgNo)}"]`);

/** Returns all rendered rows, oldest first. */
export const findRows = (parent: ParentNode) => [
  ...parent.querySelectorAll(`[data-testid^="${rowTestId('')}"]`),
];

const LIST = '[role="log"]';

/** Returns the message list that contains an element, or null if the element was removed. */
export const listAround = (element: Element) => element.closest(LIST);

/** Returns the message list above the input bar. Both have the same parent element. */
export const listAboveBar = (bar: Element) => bar.parentElement!.querySelector<HTMLElement>(LIST)!;
