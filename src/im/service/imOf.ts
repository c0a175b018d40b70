import { type Services, useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { fetchCode } from '@/device/fetchCode';
import { openWorkerStore } from '@/im/client/store/openWorkerStore';
import { storeCode } from '@/im/client/store/storeCode';
import { showToast } from '@/ui_kit/feedback/overlay';
import { CommandReceiver } from './CommandReceiver';
import { ImController } from './ImController';
import { phonePorts } from './phonePorts';

const controllers = new WeakMap<Services, ImController>();

/** Import this only in code that is loaded on demand, because it includes the large IM client. */
export function imOf(services: Services, make = onThisPhone): ImController {
  const existing = controllers.get(services);
  if (existing) return existing;
  const im = make(services);
  controllers.set(services, im);
  new CommandReceiver({ services, im }).listen();
  return im;
}

export const useIm = () => imOf(useServices());

function onThisPhone(services: Services): ImController {
  const im = new ImController(services, phonePorts(services), async (...account) => {
    // Download the worker's code first. Browsers request each module only once, so after a failed request,
    // the worker could never start.
    await fetchCode(storeCode);
    return openWorkerStore(...account, {
      onDiskFull: () => showToast(t('phoneFull')),
      onReplaced: () => im.connection.syncAgain(),
    });
  });
  return im;
}
