/**
 * Keeps the app working when the browser translates the page. Browsers replace text nodes with `<font>`
 * elements, but React still updates and removes the original nodes, which would leave old texts on the screen
 * or throw errors. This function applies React's changes to the `<font>` elements instead.
 */
export function supportPageTranslation(): void {
  const translations = new WeakMap<Node, ChildNode>();
  new MutationObserver((changes) => {
    for (const { addedNodes, removedNodes, previousSibling } of changes) {
      const translation = [addedNodes[0], previousSibling].find((node) => node?.nodeName === 'FONT');
      if (translation) for (const text of removedNodes) translations.set(text, translation as ChildNode);
    }
  }).observe(document, { childList: true, subtree: true });

  const { insertBefore, removeChild } = Node.prototype;
  const nodeValue = Object.getOwnPropertyDescriptor(Node.prototype, 'nodeValue')!;
  /** Returns the node that is visible in `parent`: the original node or its translation. */
  const findShown = (node: Node, parent: Node) => {
    const current = node.parentNode ? node : translations.get(node);
    return current?.parentNode === parent ? current : null;
  };
  Node.prototype.insertBefore = function <Added extends Node>(added: Added, next: Node | null): Added {
    return insertBefore.call(this, added, next && findShown(next, this)) as Added;
  };
  Node.prototype.removeChild = function <Child extends Node>(child: Child): Child {
    const current = findShown(child, this);
    if (current) removeChild.call(this, current);
    return child;
  };
  Object.defineProperty(Node.prototype, 'nodeValue', {
    ...nodeValue,
    /**
     * If React changes a translated text, replaces the outdated translation with the new text. The browser
     * then translates the new text.
     */
    set(this: Node, text: string) {
      nodeValue.set!.call(this, text);
      if (!this.parentNode) translations.get(this)?.replaceWith(this);
    },
  });
}
