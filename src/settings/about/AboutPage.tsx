/*
 * Shows the logo, the app's version, the size of the cache and links to the website and the public
 * record. The page's controller measures and clears the cache; because the page is an observer,
 * the row's value appears once the measurement is done and changes after clearing. `clearCache`
 * can be passed as a bare handler because the controller binds its methods.
 */
import { observer } from 'mobx-react-lite';
import { icpRecord, website } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Page } from '@/ui_kit/layout/Page';
import { Row, RowCard } from '@/ui_kit/rows/Row';
import { AboutController } from './AboutController';
import styles from './AboutPage.module.css';

/**
 * Both links use the same web page route, which receives the title and the address as parameters.
 */
const openWebsite = (title: string, url: string) => openNamedRoute('/other_common_website', { title, url });

export default observer(function AboutPage() {
  const { settings, store, deviceInfo } = useServices();
  const about = usePageController((services) => new AboutController(services));
  // The logo depends on the theme: a dark theme gives `assets/source/login_logo.svg`, a light one
  // `assets/source/about_quon_icon.svg`.
  const logo = `assets/source/${settings.isDark ? 'login_logo' : 'about_quon_icon'}.svg`;
  return (
    <Page title={t('about')} background="gray" testId="setting_about">
      <div className={styles.page}>
        <AppImage
          className={styles.logo}
          source="asset"
          path={logo}
          width={87}
          height={49}
          fit="contain"
          alt="Quon"
        />
        <p className={styles.version}>{`Quon ${store.getString('device_os')} ${deviceInfo.appVersion}`}</p>
        <RowCard>
          <Row title={t('clearCache')} value={about.cacheLabel} onClick={about.clearCache} />
          <Row title={t('officialWebsite')} onClick={() => openWebsite('Quon', website.home)} />
        </RowCard>
        <Pressable className={styles.record} onClick={() => openWebsite('', icpRecord.query)}>
          {icpRecord.number}
        </Pressable>
      </div>
    </Page>
  );
});
