import { observer } from 'mobx-react-lite';
import { useState } from 'react';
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

/** Two pictures; who has seen enough leaves after the first. */
export function FeedGuide(props: GuideProps) {
  const [next, setNext] = useState(false);
  if (next) return <Guide name="feed" picture="image01067" {...props} />;
  return <Guide name="feed" picture="image01066" onNext={() => setNext(true)} {...props} />;
}

interface PictureProps extends GuideProps {
  name: string;
  picture: TextKey;
  onNext?: () => void;
}

/** Explains a screen once, with a picture in the language in force. */
const Guide = observer(function Guide(props: PictureProps) {
  return (
    <div className={`${styles.guide} ${styles[props.name]}`} data-testid={`guide_${props.name}`}>
      <img className={styles.picture} src={assetUrl(t(props.picture))} alt="" />
      <div className={styles.button}>
        <GuideButton text="text01070" onClick={props.onDismiss} />
        {props.onNext && <GuideButton text="text00379" onClick={props.onNext} />}
      </div>
    </div>
  );
});

const GuideButton = observer(function GuideButton({ text, onClick }: { text: TextKey; onClick: () => void }) {
  return (
    <AppButton
      width={121}
      height={38}
      radius={25}
      labelSize={14}
      labelColor="#267fff"
      background="#ffffff"
      onClick={onClick}
    >
      {t(text)}
    </AppButton>
  );
});
