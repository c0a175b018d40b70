/*
 * Renders four sections of fixed samples: text styles, theme colours, images and back buttons. The
 * constants below hold the sample data, and `Basics` loops over the two lists and spreads the
 * shared picture size into the network images. It keeps no state, so a new sample needs only a new
 * entry or element.
 */
import { NavBackButton } from '../buttons/NavBackButton';
import { RoundBackButton } from '../buttons/RoundBackButton';
import { AppImage } from '../images/AppImage';
import { AppText } from '../text/AppText';
import styles from './gallery.module.css';
import { Section } from './Section';

/**
 * `name` is both the label and the React key, so it must be unique. The other fields are spread
 * into `AppText` as props, and `as const` keeps 'semibold' a literal type instead of a plain
 * string.
 */
const textStyles = [
  { name: 'Page title', size: 16, weight: 'semibold' },
  { name: 'Section title', size: 14, weight: 'semibold' },
  { name: 'Name in a row', size: 13.5, weight: 'semibold' },
  { name: 'Text and bubbles', size: 14 },
  { name: 'Second line', size: 11.5, color: 'var(--secondary)' },
  { name: 'Time and hint', size: 10, color: 'var(--placeholder)' },
] as const;

/**
 * Names of CSS variables without the leading dashes: 'link' is painted as `var(--link)`. The
 * spreads only group the source into rows of four; the result is one flat list.
 */
const colors = [
  ...['primary', 'accent', 'link', 'tint'],
  ...['text', 'icon', 'secondary', 'placeholder'],
  ...['surface', 'background', 'fill', 'chip'],
  ...['divider', 'outline', 'faint', 'skeleton'],
];

const picture = { width: 75, height: 75, radius: 6 };
const validUrl = `${location.origin}/source/login_bg.webp`;
/**
 * An HTML page can't be decoded as a picture, so this image fails even if the server answers the
 * request.
 */
const brokenUrl = `${location.origin}/index.html`;

export function Basics() {
  return (
    <>
      <Section title="Labels">
        <div className={styles.stack}>
          {textStyles.map(({ name, ...style }) => (
            <AppText key={name} {...style}>
              {`${name} 文字 ${style.size}`}
            </AppText>
          ))}
          <AppText size={14}>A label that is too long for one line ends with an ellipsis</AppText>
        </div>
      </Section>
      <Section title="Colours">
        <div className={styles.colors}>
          {colors.map((name) => (
            <div key={name}>
              <span className={styles.color} style={{ background: `var(--${name})` }} />
              <AppText size={10}>{name}</AppText>
            </div>
          ))}
        </div>
      </Section>
      <Section title="Images: loaded, loading, broken, in one colour">
        <div className={styles.row}>
          <AppImage source="network" path={validUrl} {...picture} />
          <AppImage source="network" path="" {...picture} />
          <AppImage source="network" path={brokenUrl} {...picture} />
          <AppImage source="asset" path="assets/images/nav_chat_true.svg" width={44} tint="var(--accent)" />
        </div>
      </Section>
      <Section title="Back buttons">
        <div className={styles.row}>
          <NavBackButton />
          <NavBackButton icon="close" />
          <RoundBackButton />
        </div>
      </Section>
    </>
  );
}
