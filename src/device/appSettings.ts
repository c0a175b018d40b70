/*
 * Builds a screen with a heading, a hint and one button, and hands it to showVendorScreen. The
 * function returns once the promise of showVendorScreen has resolved.
 */
import { createButton, createElement } from './sdk/createElement';
import { inPhoneLanguage, showVendorScreen } from './sdk/vendorScreen';
import styles from './sdk/vendorScreen.module.css';

/** Explains where the browser's settings for this site are, because a web page can't open them. */
export async function openAppSettings(): Promise<void> {
  await showVendorScreen<void>((close) => {
    // The screen has no answer to report, so close gets no argument.
    const done = createButton(styles.main, inPhoneLanguage('知道了', 'Got it'), () => close());
    // An inline style takes precedence over a background from a normal class rule.
    done.style.background = 'var(--primary)';
    return createElement('section', `${styles.sheet} ${styles.themed}`, [
      createElement('h2', styles.question, [
        inPhoneLanguage('浏览器的网站设置', 'Your browser’s site settings'),
      ]),
      createElement('p', styles.detail, [
        inPhoneLanguage(
          '点按地址栏左侧的图标，即可允许此网站使用相机、麦克风、位置信息和通知。',
          'Tap the icon on the left of the address bar to allow camera, microphone, location and notifications.',
        ),
      ]),
      createElement('footer', styles.answers, [done]),
    ]);
  });
}
