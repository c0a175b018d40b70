import { observer } from 'mobx-react-lite';
import { type TextKey, t } from '@/app/texts/texts';
import { AppButton } from '../buttons/AppButton';
import { assetUrl } from '../images/assets';
import styles from './GuideOverlay.module.css';

interface GuideProps {
  /** The screen that shows the guide keeps that it was seen. */
  onDismiss: () => void;
}

export const CreatePlaceGuide = (props: GuideProps) => (
  <Guide name="create" picture="image01065" {...props} />
);
export const CityGuide = (props: GuideProps) => <Guide name="city" picture="image01064" {...props} />;
export const MapGuide = (props: GuideProps) => <Guide name="map" picture="image01068" {...props} />;
export const NearGuide = (props: GuideProps) => <Guide name="near" picture="image01069" {...props} />;

/** Explains a screen once, with a picture in the language in force. */
const Guide = observer(function Guide(props: GuideProps & { name: string; picture: TextKey }) {
  return (
    <div className={`${styles.guide} ${styles[props.name]}`} data-testid={`guide_${props.name}`}>
      <img className={styles.picture} src={assetUrl(t(props.picture))} alt="" />
      <AppButton
        className={styles.button}
        width={121}
        height={38}
        radius={25}
        labelSize={14}
        labelColor="#267fff"
        background="#ffffff"
        onClick={props.onDismiss}
      >
        {t('text01070')}
      </AppButton>
    </div>
  );
});
