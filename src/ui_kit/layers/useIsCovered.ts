import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';

/** Whether another page covers this one, so that videos must pause. Only for `observer` components. */
export function useIsCovered(): boolean {
  return navigator.isCovered(useLayer());
}
