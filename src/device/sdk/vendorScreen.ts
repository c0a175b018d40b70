import { onBackButton } from '../backButton';
import styles from './vendorScreen.module.css';

/** The phone's screen, on which other companies' screens and the phone's own messages lie over the app. */
export const phoneScreen = () => document.getElementById('screen') ?? document.body;

/**
 * Shows another company's screen until it answers; it may ask that company's servers first. The phone's back button
 * and a tap beside it answer nothing.
 */
export function showVendorScreen<Answer>(
  draw: (answer: (value?: Answer | Promise<Answer>) => void) => HTMLElement,
): Promise<Answer | undefined> {
  return new Promise((resolve, reject) => {
    const close = (settle: () => void) => {
      // Back leaves while the servers are still being asked.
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
    // Whoever goes by keys goes on there, not under it.
    scrim.tabIndex = -1;
    scrim.focus({ preventScroll: true, focusVisible: false });
  });
}

export interface VendorLook {
  company: string;
  colour: string;
  /** A picture of the app, by its address under the app's own. */
  icon: string;
}

interface Consent extends VendorLook {
  question: string;
  detail: string;
  yes: string;
  no: string;
  /** Answers that real companies give without offering them. */
  also?: { label: string; answer: () => Promise<unknown> }[];
}

/** What a company asks its user before it does what an app wants. */
export function askForConsent<Proof>(
  { company, colour, icon, question, detail, yes, no, also = [] }: Consent,
  consent: () => Promise<Proof>,
): Promise<Proof | undefined> {
  return showVendorScreen<Proof>((answer) => {
    const picture = build('img', styles.icon);
    picture.src = import.meta.env.BASE_URL + icon;
    picture.style.background = colour;
    const allow = button(styles.main, yes, () => answer(consent()));
    allow.style.background = colour;
    return build('section', styles.sheet, [
      build('header', styles.company, [picture, company]),
      build('h2', styles.question, [question]),
      build('p', styles.detail, [detail]),
      build('footer', styles.answers, [button(styles.other, no, () => answer()), allow]),
      ...also.map(({ label, answer: ask }) =>
        button(styles.also, label, () => answer(ask() as Promise<Proof>)),
      ),
      standInNote(company),
    ]);
  });
}

export const standInNote = (company: string) =>
  build('small', styles.note, [
    say(`这不是${company}，而是演示用的替身`, `This is not ${company} but its stand-in`),
  ]);

/** Other companies' screens speak the phone's language, whatever the app's is. */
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
