/**
 * A browser that translates the page puts elements of its own in the place of texts. React doesn't know, and goes on
 * with the texts that it has drawn. What it does to them is done to what stands there: otherwise old words would stay,
 * and the whole page would fail as soon as something beside them comes or goes.
 */
export function bearPageTranslation(): void {
  const translations = new WeakMap<Node, ChildNode>();
  new MutationObserver((changes) => {
    for (const { addedNodes, removedNodes, previousSibling } of changes) {
      const translation = [addedNodes[0], previousSibling].find((node) => node?.nodeName === 'FONT');
      if (translation) for (const text of removedNodes) translations.set(text, translation as ChildNode);
    }
  }).observe(document, { childList: true, subtree: true });

  const { insertBefore, removeChild } = Node.prototype;
  const nodeValue = Object.getOwnPropertyDescriptor(Node.prototype, 'nodeValue')!;
  /** What can be seen of it in this element, if anything. */
  const shown = (node: Node, parent: Node) => {
    const there = node.parentNode ? node : translations.get(node);
    return there?.parentNode === parent ? there : null;
  };
  Node.prototype.insertBefore = function <Added extends Node>(added: Added, next: Node | null): Added {
    return insertBefore.call(this, added, next && shown(next, this)) as Added;
  };
  Node.prototype.removeChild = function <Child extends Node>(child: Child): Child {
    const there = shown(child, this);
    if (there) removeChild.call(this, there);
    return child;
  };
  Object.defineProperty(Node.prototype, 'nodeValue', {
    ...nodeValue,
    /** New words stand there themselves until the browser has translated them, too. */
    set(this: Node, text: string) {
      nodeValue.set!.call(this, text);
      if (!this.parentNode) translations.get(this)?.replaceWith(this);
    },
  });
}
