/*
 * Renders a card whose picture and link are both optional: an empty `image` or `buttonLink` leaves
 * that part out. The image name is first looked up among the bundled pictures, and the resulting
 * path decides how it is loaded. A tap on the link hands its address to the `links` service.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { Pressable } from '../buttons/Pressable';
import { AppImage } from '../images/AppImage';
import { Icon } from '../images/Icon';
import styles from './OperationCard.module.css';

interface OperationCardProps {
  image: string;
  title: string;
  text: string;
  buttonDesc: string;
  buttonLink: string;
}

const bundledPictures = new Map([
  ['call_start', 'assets/source/call_start.webp'],
  ['call_done', 'assets/source/call_done.webp'],
]);

/** An announcement by the Quon team, with a link. */
export const OperationCard = observer(function OperationCard(props: OperationCardProps) {
  const { title, text, buttonDesc, buttonLink } = props;
  const { links } = useServices();
  // For example, `call_start` becomes `assets/source/call_start.webp` and loads as an asset, while
  // a name outside the map is kept and, unless it starts with `assets`, loads from the network.
  const image = bundledPictures.get(props.image) ?? props.image;
  return (
    <div className={styles.card}>
      {image && (
        <AppImage
          source={image.startsWith('assets') ? 'asset' : 'network'}
          path={image}
          width={349}
          height={90}
          fit="cover"
        />
      )}
      <div className={styles.content}>
        <h3 className={styles.title}>{title}</h3>
        <p className={styles.text}>{text}</p>
        {buttonLink && (
          <Pressable className={styles.link} press="none" onClick={() => links.open(buttonLink)}>
            {buttonDesc || t('viewDetails')}
            <Icon name="assets/images/button_right_9.svg" width={11} color="var(--icon)" />
          </Pressable>
        )}
      </div>
    </div>
  );
});
