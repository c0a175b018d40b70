/** Hears of pictures and other files that are pasted or dropped on a page. Returns the way to stop. */
export function takeFiles(page: HTMLElement, onFiles: (files: readonly File[]) => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const take = (event: Event, data: DataTransfer | null) => {
    // Other programs copy words with a picture of them.
    if (!data?.files.length || data.types.includes('text/plain')) return;
    event.preventDefault();
    onFiles([...data.files]);
  };
  page.addEventListener('paste', (event) => take(event, event.clipboardData), { signal });
  page.addEventListener('drop', (event) => take(event, event.dataTransfer), { signal });
  // Only who says so beforehand gets what is dropped; otherwise the browser opens it.
  const allow = (event: DragEvent) => event.dataTransfer?.types.includes('Files') && event.preventDefault();
  page.addEventListener('dragover', allow, { signal });
  return () => listening.abort();
}
