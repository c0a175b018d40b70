import { onBackButton } from '../backButton';
import { createButton, createElement } from './createElement';
import styles from './vendorScreen.module.css';

/**
 * Returns the container for screens that cover the app: those of third-party SDKs and of the phone itself.
 */
export const getPhoneScreen = () => document.getElementById('screen') ?? document.body;

const setAppInert = (isInert: boolean) => document.getElementById('app')?.toggleAttribute('inert', isInert);

/**
 * Shows a third-party screen until `drawScreen` calls `close`. If `close` gets a promise, the screen shows a
 * spinner until the promise settles. If the user leaves with the back button or a tap outside the screen, the
 * result is undefined.
 */
export function showVendorScreen<Result>(
  drawScreen: (close: (result?: Result | Promise<Result>) => void) => HTMLElement,
): Promise<Result | undefined> {
  return new Promise((resolve) => {
    const close = async (result?: Result | Promise<Result>) => {
      if (result instanceof Promise) {
        scrim.ariaBusy = 'true';
        screen.inert = true;
        await result.catch(() => {});
        const hasUserLeft = !scrim.isConnected;
        if (hasUserLeft) return;
      }
      releaseBackButton();
      scrim.remove();
      setAppInert(false);
      previousFocus?.focus({ preventScroll: true });
      // If `result` is a rejected promise, the caller gets its error.
      resolve(result);
    };
    const releaseBackButton = onBackButton(() => void close());
    const screen = drawScreen(close);
    const scrim = createElement('div', styles.scrim, [screen]);
    scrim.dataset.testid = 'vendor_screen';
    scrim.onclick = ({ target }) => {
      if (target === scrim && !screen.inert) void close();
    };
    getPhoneScreen().append(scrim);
    const previousFocus = document.activeElement as HTMLElement | null;
    // Keep the focus in this screen, so that keyboard users don't continue in the app below it.
    setAppInert(true);
    scrim.tabIndex = -1;
    scrim.focus({ preventScroll: true, focusVisible: false });
  });
}

export interface VendorBrand {
  company: string;
  color: string;
  /** The path of the vendor's icon, relative to the app's base URL. */
  icon: string;
}

interface ConsentScreen<Result> extends VendorBrand {
  question: string;
  detail: string;
  acceptLabel: string;
  declineLabel: string;
  onAccept: () => Promise<Result>;
  /** Test buttons that simulate rare problems. The vendor's real screen doesn't have them. */
  testOptions?: { label: string; onClick: () => Promise<Result> }[];
}

/** Shows a third-party consent screen. Resolves to undefined if the user declines. */
export function showConsentScreen<Result>(options: ConsentScreen<Result>): Promise<Result | undefined> {
  const { company, color, question, detail, testOptions = [] } = options;
  return showVendorScreen<Result>((close) => {
    const icon = createElement('img', styles.icon);
    icon.src = import.meta.env.BASE_URL + options.icon;
    icon.style.background = color;
    const declineButton = createButton(styles.other, options.declineLabel, () => close());
    const acceptButton = createButton(styles.main, options.acceptLabel, () => close(options.onAccept()));
    acceptButton.style.background = color;
    const sheet = createElement('section', styles.sheet, [
      createElement('header', styles.company, [icon, company]),
      createElement('h2', styles.question, [question]),
      createElement('p', styles.detail, [detail]),
      createElement('footer', styles.answers, [declineButton, acceptButton]),
      createSimulationNote(company),
    ]);
    if (testOptions.length > 0) {
      const title = createElement('h3', styles.testTitle, [inPhoneLanguage('测试选项', 'Test options')]);
      const buttons = testOptions.map(({ label, onClick }) =>
        createButton(styles.testOption, label, () => close(onClick())),
      );
      sheet.append(createElement('section', styles.testOptions, [title, ...buttons]));
    }
    return sheet;
  });
}

export const createSimulationNote = (company: string) =>
  createElement('small', styles.note, [
    inPhoneLanguage(
      `这是演示用的模拟页面，并非真正的${company}`,
      `This is a simulation for demos, not the real ${company}`,
    ),
  ]);

/** Third-party screens use the phone's language, not the one that is set in the app. */
export const inPhoneLanguage = (chinese: string, english: string) =>
  navigator.language.startsWith('zh') ? chinese : english;
