import { useEffect } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';

/** Takes pictures and other files that are pasted, or dropped anywhere in the window, while this page is on top. */
export function useFilesFromElsewhere(take: ((files: readonly File[]) => unknown) | undefined): void {
  const layer = useLayer();
  useEffect(() => {
    if (!take) return;
    const listening = new AbortController();
    const { signal } = listening;
    const look = (event: Event, data: DataTransfer | null) => {
      // Other programs copy words with a picture of them.
      if (navigator.top !== layer || !data?.files.length || data.types.includes('text/plain')) return;
      event.preventDefault();
      take([...data.files]);
    };
    addEventListener('paste', (event) => look(event, event.clipboardData), { signal });
    addEventListener('drop', (event) => look(event, event.dataTransfer), { signal });
    // Only who says so beforehand gets what is dropped; otherwise the browser opens it.
    const allow = (event: DragEvent) => {
      if (navigator.top === layer && event.dataTransfer?.types.includes('Files')) event.preventDefault();
    };
    addEventListener('dragover', allow, { signal });
    return () => listening.abort();
  }, [take, layer]);
}
