/**
 * A browser that translates the page puts elements of its own in the place of texts. React doesn't know, and would fail
 * with the whole page as soon as something beside such a text comes or goes.
 */
export function bearPageTranslation(): void {
  const { insertBefore, removeChild } = Node.prototype;
  Node.prototype.insertBefore = function <Added extends Node>(added: Added, next: Node | null): Added {
    return insertBefore.call(this, added, next?.parentNode === this ? next : null) as Added;
  };
  Node.prototype.removeChild = function <Child extends Node>(child: Child): Child {
    return child.parentNode === this ? (removeChild.call(this, child) as Child) : child;
  };
}
