/*
 * Fills a root tab with a titled page that contains nothing but a placeholder and offers no way
 * back. Only the tab with the icon `me` gets a button, which toggles the drawer of the root.
 */
import { observer } from 'mobx-react-lite';
import type { RootTabProps } from '@/app/navigation/RootTab';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';

/** Stands where no subsystem has brought a page. */
export default observer(function EmptyTab({ tab }: RootTabProps) {
  return (
    <Page title={t(tab.label)} onBack={false} start={tab.icon === 'me' && <DrawerButton />}>
      <EmptyPlaceholder />
    </Page>
  );
});

const DrawerButton = observer(function DrawerButton() {
  // `root` may be undefined, in which case a tap does nothing.
  const { root } = useServices();
  return (
    <Pressable label={t('more')} onClick={() => root?.drawer.toggle()}>
      <Icon name="assets/svgs/button_pure_func_44.svg" width={44} />
    </Pressable>
  );
});
