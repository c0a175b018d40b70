/*
 * Builds the login page from a layout of plain numbers and texts. Each button only reports a
 * choice through `onChoice`; closing the page is left to the caller. Offsets and sizes become
 * multiples of the CSS variable `--w`, so the whole layout scales with it.
 */
import styles from './carrierPage.module.css';
import { createButton, createElement } from './createElement';
import { createSimulationNote, inPhoneLanguage } from './vendorScreen';

/**
 * The layout of the mobile carrier's login page. Each `OffsetY` is a distance from the top of the page. The
 * SDK supports many more options.
 */
export interface AuthPage {
  numberSize: number;
  numberOffsetY: number;
  sloganOffsetY: number;
  sloganTextSize: number;
  loginBtnTextSize: number;
  loginBtnWidth: number;
  loginBtnHeight: number;
  loginBtnOffsetY: number;
  loginBtnTextStringName: string;
  switchAccTextSize: number;
  switchAccOffsetY: number;
  switchAccText: string;
  agreementOffsetY: number;
  agreementTextSize: number;
  agreementTextStartString: string;
  agreementTextEndString: string;
  /**
   * Lets a layout carry further options of the SDK. `drawCarrierPage` ignores them.
   */
  [key: string]: string | number | boolean;
}

export type CarrierPageChoice = 'login' | 'otherNumber' | 'cancel';

/** Draws the carrier's page, on which the user logs in with the phone number of the SIM card. */
export function drawCarrierPage(
  page: AuthPage,
  phone: string,
  onChoice: (choice: CarrierPageChoice) => void,
): HTMLElement {
  const close = createButton(styles.close, '‹', () => onChoice('cancel'));
  close.ariaLabel = inPhoneLanguage('返回', 'Back');
  const login = createButton(styles.login, page.loginBtnTextStringName, () => onChoice('login'));
  // Only the login button gets its width and height from the layout.
  login.style.width = toCssLength(page.loginBtnWidth);
  login.style.height = toCssLength(page.loginBtnHeight);
  const other = createButton('', page.switchAccText, () => onChoice('otherNumber'));
  const carrier = inPhoneLanguage('中国移动', 'China Mobile');
  const termsTitle = inPhoneLanguage('《中国移动认证服务条款》', '“China Mobile Verification Terms”');
  const terms = `${page.agreementTextStartString}${termsTitle}${page.agreementTextEndString}`;
  // Hides the fourth to seventh digits: 13294967295 is shown as 132****7295. The lookbehind keeps
  // the first three digits out of the match. A text that doesn't start with seven digits stays
  // unchanged.
  const maskedPhone = phone.replace(/(?<=^\d{3})\d{4}/, '****');
  const number = createElement('p', styles.number, [maskedPhone]);
  const slogan = createElement('p', styles.faint, [
    inPhoneLanguage(`${carrier}提供认证服务`, `Verified by ${carrier}`),
  ]);
  // The close button isn't positioned by the layout. The simulation note has no offset of its own
  // and sits 30 units above the agreement, so an `agreementOffsetY` of 500 puts it at 470.
  return createElement('section', styles.page, [
    close,
    positionAt(number, page.numberOffsetY, page.numberSize),
    positionAt(slogan, page.sloganOffsetY, page.sloganTextSize),
    positionAt(login, page.loginBtnOffsetY, page.loginBtnTextSize),
    positionAt(other, page.switchAccOffsetY, page.switchAccTextSize),
    positionAt(createElement('p', styles.faint, [terms]), page.agreementOffsetY, page.agreementTextSize),
    positionAt(createSimulationNote(carrier), page.agreementOffsetY - 30, 10),
  ]);
}

/**
 * Changes the given element and returns it, so that calls can be nested in the list of children.
 */
function positionAt(element: HTMLElement, top: number, size: number): HTMLElement {
  element.style.top = toCssLength(top);
  element.style.fontSize = toCssLength(size);
  return element;
}

/**
 * `--w` must hold a length, because the layout's numbers have no unit: 50 becomes `calc(50 *
 * var(--w))`.
 */
const toCssLength = (length: number) => `calc(${length} * var(--w))`;
