import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';

/** Another page lies over this one, or is on its way: what plays here has to stop. For views that observe. */
export function useIsCovered(): boolean {
  const layer = useLayer();
  const { open } = navigator;
  return open.slice(open.indexOf(layer) + 1).some(({ kind }) => kind !== 'sheet' && kind !== 'dialog');
}
