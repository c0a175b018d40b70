/**
 * Imitates a browser's page translation, which replaces all text nodes with its own elements, including text
 * that appears later. The "translation" is the original text in capital letters. Runs in the page.
 */
export function simulateTranslation(): void {
  const translate = (root: Node) => {
    const texts: Text[] = [];
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
    for (let text = root instanceof Text ? root : walker.nextNode(); text; text = walker.nextNode())
      texts.push(text as Text);
    for (const text of texts) {
      if (text.parentElement?.closest('font, style, script, [translate=no]')) continue;
      const translated = document.createElement('font');
      translated.textContent = text.data.toUpperCase();
      // Some browsers insert the translation and then remove the text. Others replace the text in one step.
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
