import styles from './carrierPage.module.css';
import { build, button, say, simulationNote } from './vendorScreen';

/** The layout of the carrier's page: offsets from its top, sizes and texts. The SDK has many more options. */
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
  [key: string]: string | number | boolean;
}

/** Draws the carrier's page: the masked phone number, a button to log in with it, and one to use another number. */
export function drawCarrierPage(
  page: AuthPage,
  phone: string,
  answer: (choice?: 'agree' | 'other') => void,
): HTMLElement {
  const close = button(styles.close, '‹', () => answer());
  close.ariaLabel = say('返回', 'Back');
  const login = button(styles.login, page.loginBtnTextStringName, () => answer('agree'));
  login.style.width = units(page.loginBtnWidth);
  login.style.height = units(page.loginBtnHeight);
  const other = button('', page.switchAccText, () => answer('other'));
  const carrier = say('中国移动', 'China Mobile');
  const named = say('《中国移动认证服务条款》', '“China Mobile Verification Terms”');
  const terms = `${page.agreementTextStartString}${named}${page.agreementTextEndString}`;
  const number = build('p', styles.number, [phone.replace(/(?<=^\d{3})\d{4}/, '****')]);
  const slogan = build('p', styles.faint, [say(`${carrier}提供认证服务`, `Verified by ${carrier}`)]);
  return build('section', styles.page, [
    close,
    place(number, page.numberOffsetY, page.numberSize),
    place(slogan, page.sloganOffsetY, page.sloganTextSize),
    place(login, page.loginBtnOffsetY, page.loginBtnTextSize),
    place(other, page.switchAccOffsetY, page.switchAccTextSize),
    place(build('p', styles.faint, [terms]), page.agreementOffsetY, page.agreementTextSize),
    place(simulationNote(carrier), page.agreementOffsetY - 30, 10),
  ]);
}

function place(element: HTMLElement, top: number, size: number): HTMLElement {
  element.style.top = units(top);
  element.style.fontSize = units(size);
  return element;
}

const units = (length: number) => `calc(${length} * var(--w))`;
