/** Runs in the page: what a browser does that translates it. Elements of its own take the place of all texts, also of new ones. */
export function translatePage(): void {
  const translate = (root: Node) => {
    const texts: Text[] = [];
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    for (let text = root instanceof Text ? root : walker.nextNode(); text; text = walker.nextNode())
      texts.push(text as Text);
    for (const text of texts) {
      if (text.parentElement?.closest('font, style, script, [translate=no]')) continue;
      const translated = document.createElement('font');
      translated.textContent = text.data.toUpperCase();
      // Some browsers put theirs first, others replace a text at once.
      if (text.length % 2 === 0) {
        text.before(translated);
        text.remove();
      } else {
        text.replaceWith(translated);
      }
    }
  };
  translate(document.body);
  new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) translate(node);
  }).observe(document.body, { childList: true, subtree: true });
}
