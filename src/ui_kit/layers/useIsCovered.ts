import { navigator } from '@/app/navigation/Navigator';
import { useLayer } from '@/app/navigation/useLayer';

/** Another page lies over this one, or is on its way: what plays here has to stop. For views that observe. */
export function useIsCovered(): boolean {
  return navigator.isCovered(useLayer());
}
