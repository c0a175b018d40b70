import { type Services, useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { fetchCode } from '@/device/fetchCode';
import { storeCode } from '@/im/client/store/storeCode';
import { openWorkerStore } from '@/im/client/store/workerStore';
import { showToast } from '@/ui_kit/feedback/overlay';
import { CommandReceiver } from './CommandReceiver';
import { ImController } from './ImController';
import { phonePorts } from './phonePorts';

const controllers = new WeakMap<Services, ImController>();

/** The app's instant messaging. Only pages that load on demand import this: the IM client comes with it. */
export function imOf(services: Services, make = onThisPhone): ImController {
  const known = controllers.get(services);
  if (known) return known;
  const im = make(services);
  controllers.set(services, im);
  new CommandReceiver({ services, im }).listen();
  return im;
}

export const useIm = () => imOf(useServices());

const onThisPhone = (services: Services) =>
  new ImController(services, phonePorts(services), async (...account) => {
    // A worker asks for its code once: without an answer it would never begin.
    await fetchCode(storeCode);
    return openWorkerStore(...account, () => showToast(t('phoneFull')));
  });
