/**
 * A browser that keeps its clipboard from pages still takes what a tap copies. Fails when the tap was more than a few
 * seconds ago: then neither is allowed.
 */
export async function copyText(text: string): Promise<void> {
  await navigator.clipboard.writeText(text).catch((error) => {
    if (!copyByTap(text)) throw error;
  });
}

function copyByTap(text: string): boolean {
  let isCopied = false;
  const give = (event: ClipboardEvent) => {
    event.clipboardData!.setData('text/plain', text);
    event.preventDefault();
    isCopied = true;
  };
  document.addEventListener('copy', give);
  document.execCommand('copy');
  document.removeEventListener('copy', give);
  return isCopied;
}
