import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';

/** Whether another page covers this one, so that videos must pause. Works only in `observer` components. */
export function useIsCovered(): boolean {
  return navigator.isCovered(useLayer());
}
