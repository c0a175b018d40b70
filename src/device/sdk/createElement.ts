/**
 * Builds detached DOM elements for callers to insert. Strings in the content become text nodes, so
 * markup in them is shown literally instead of being parsed.
 */
export function createButton(
  className: string | undefined,
  label: string,
  onClick: () => void,
): HTMLButtonElement {
  const button = createElement('button', className, [label]);
  button.onclick = onClick;
  return button;
}

export function createElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = '',
  content: (Node | string)[] = [],
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  element.className = className;
  element.append(...content);
  return element;
}
