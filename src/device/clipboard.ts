/**
 * Copies text. If the browser blocks the clipboard API, the old copy command still works within a few seconds of a tap.
 * After that, this rejects.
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
