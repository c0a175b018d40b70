/**
 * Copies text to the clipboard. If the browser blocks the clipboard API, this uses the old copy command,
 * which only works within a few seconds of a tap. Rejects if the text can't be copied.
 */
export async function copyText(text: string): Promise<void> {
  await navigator.clipboard.writeText(text).catch((error) => {
    if (!copyByCommand(text)) throw error;
  });
}

function copyByCommand(text: string): boolean {
  let isCopied = false;
  const onCopy = (event: ClipboardEvent) => {
    event.clipboardData!.setData('text/plain', text);
    event.preventDefault();
    isCopied = true;
  };
  document.addEventListener('copy', onCopy);
  document.execCommand('copy');
  document.removeEventListener('copy', onCopy);
  return isCopied;
}
