import { onBackButton } from '../backButton';
import styles from './vendorScreen.module.css';

/** The container for other companies' screens and for the phone's own messages, which cover the app. */
export const phoneScreen = () => document.getElementById('screen') ?? document.body;

/**
 * Shows another company's screen until `answer` is called. If `answer` gets a promise, the screen waits for it. The
 * back button and taps outside the screen close it with undefined.
 */
export function showVendorScreen<Answer>(
  draw: (answer: (value?: Answer | Promise<Answer>) => void) => HTMLElement,
): Promise<Answer | undefined> {
  return new Promise((resolve, reject) => {
    const close = (settle: () => void) => {
      // The user may have pressed the back button while the promise was pending.
      if (!scrim.isConnected) return;
      releaseBackButton();
      scrim.remove();
      settle();
    };
    const answer = (value?: Answer | Promise<Answer>) => {
      if (value instanceof Promise) {
        scrim.ariaBusy = 'true';
        screen.inert = true;
        value.then(answer, (error) => close(() => reject(error)));
      } else close(() => resolve(value));
    };
    const releaseBackButton = onBackButton(() => answer());
    const screen = draw(answer);
    const scrim = build('div', styles.scrim, [screen]);
    scrim.dataset.testid = 'vendor_screen';
    scrim.onclick = ({ target }) => target === scrim && !screen.inert && answer();
    phoneScreen().append(scrim);
    // Keyboard users must continue on this screen, not on the app below it.
    scrim.tabIndex = -1;
    scrim.focus({ preventScroll: true, focusVisible: false });
  });
}

export interface VendorLook {
  company: string;
  colour: string;
  /** The path of the company's icon, relative to the app's base URL. */
  icon: string;
}

interface Consent extends VendorLook {
  question: string;
  detail: string;
  yes: string;
  no: string;
  /** Simulate problems that users can't cause on the real screen. */
  testOptions?: { label: string; answer: () => Promise<unknown> }[];
}

/** Shows a company's screen that asks the user for consent. `consent` is called if the user agrees. */
export function askForConsent<Proof>(
  { company, colour, icon, question, detail, yes, no, testOptions = [] }: Consent,
  consent: () => Promise<Proof>,
): Promise<Proof | undefined> {
  return showVendorScreen<Proof>((answer) => {
    const picture = build('img', styles.icon);
    picture.src = import.meta.env.BASE_URL + icon;
    picture.style.background = colour;
    const allow = button(styles.main, yes, () => answer(consent()));
    allow.style.background = colour;
    const sheet = build('section', styles.sheet, [
      build('header', styles.company, [picture, company]),
      build('h2', styles.question, [question]),
      build('p', styles.detail, [detail]),
      build('footer', styles.answers, [button(styles.other, no, () => answer()), allow]),
      simulationNote(company),
    ]);
    if (testOptions.length > 0) {
      const buttons = testOptions.map(({ label, answer: simulate }) =>
        button(styles.testOption, label, () => answer(simulate() as Promise<Proof>)),
      );
      const title = build('h3', styles.testTitle, [say('测试选项', 'Test options')]);
      sheet.append(build('section', styles.testOptions, [title, ...buttons]));
    }
    return sheet;
  });
}

export const simulationNote = (company: string) =>
  build('small', styles.note, [
    say(
      `这是演示用的模拟页面，并非真正的${company}`,
      `This is a simulation for demos, not the real ${company}`,
    ),
  ]);

/** Other companies' screens use the phone's language, not the one that is set in the app. */
export const say = (chinese: string, english: string) =>
  navigator.language.startsWith('zh') ? chinese : english;

export function button(className: string | undefined, label: string, onClick: () => void): HTMLElement {
  const element = build('button', className, [label]);
  element.onclick = onClick;
  return element;
}

export function build<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = '',
  content: (Node | string)[] = [],
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  element.className = className;
  element.append(...content);
  return element;
}
