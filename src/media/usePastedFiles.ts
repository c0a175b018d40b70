import { useEffect } from 'react';
import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';

/** Calls `onFiles` with files that the user pastes or drops into the window while this page is on top. */
export function usePastedFiles(onFiles: ((files: readonly File[]) => unknown) | undefined): void {
  const layer = useLayer();
  useEffect(() => {
    if (!onFiles) return;
    const listeners = new AbortController();
    const { signal } = listeners;
    const handleData = (event: Event, data: DataTransfer | null) => {
      // Word processors copy text together with a picture of the text. In that case, paste only the text.
      if (navigator.top !== layer || !data?.files.length || data.types.includes('text/plain')) return;
      event.preventDefault();
      onFiles([...data.files]);
    };
    addEventListener('paste', (event) => handleData(event, event.clipboardData), { signal });
    addEventListener('drop', (event) => handleData(event, event.dataTransfer), { signal });
    // Accept dragged files. Otherwise, the browser opens a dropped file instead of sending a drop event.
    const allowDrop = (event: DragEvent) => {
      if (navigator.top === layer && event.dataTransfer?.types.includes('Files')) event.preventDefault();
    };
    addEventListener('dragover', allowDrop, { signal });
    return () => listeners.abort();
  }, [onFiles, layer]);
}
