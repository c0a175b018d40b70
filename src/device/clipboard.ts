/** A browser that keeps its clipboard from pages still takes what a tap copies. */
export async function copyText(text: string): Promise<void> {
  await navigator.clipboard.writeText(text).catch(() => copyByTap(text));
}

function copyByTap(text: string): void {
  const give = (event: ClipboardEvent) => {
    event.clipboardData!.setData('text/plain', text);
    event.preventDefault();
  };
  document.addEventListener('copy', give, { once: true });
  document.execCommand('copy');
}
