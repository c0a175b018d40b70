import { build, button, say, showVendorScreen } from './sdk/vendorScreen';
import styles from './sdk/vendorScreen.module.css';

/** Explains where the browser's settings for this site are, because a web page can't open them. */
export async function openAppSettings(): Promise<void> {
  await showVendorScreen<void>((answer) => {
    const done = button(styles.main, say('知道了', 'Got it'), () => answer());
    done.style.background = '#2681ff';
    return build('section', styles.sheet, [
      build('h2', styles.question, [say('浏览器的网站设置', 'Your browser’s site settings')]),
      build('p', styles.detail, [
        say(
          '点按地址栏左侧的图标，即可允许此网站使用相机、麦克风和位置信息。',
          'Tap the icon on the left of the address bar to allow camera, microphone and location.',
        ),
      ]),
      build('footer', styles.answers, [done]),
    ]);
  });
}
