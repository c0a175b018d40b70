import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { type TextKey, t } from '@/app/texts/texts';
import { AppButton } from '../buttons/AppButton';
import { AppImage } from '../images/AppImage';
import styles from './GuideOverlay.module.css';

interface GuideProps {
  /** The screen that shows the guide keeps that it was seen. */
  onDismiss: () => void;
}

export const CreatePlaceGuide = (props: GuideProps) => (
  <Guide name="create" picture="guidePictureCreatePlace" height={275} {...props} />
);
export const CityGuide = (props: GuideProps) => (
  <Guide name="city" picture="guidePictureCity" height={276} {...props} />
);
export const MapGuide = (props: GuideProps) => (
  <Guide name="map" picture="guidePictureMap" height={275} {...props} />
);
export const NearGuide = (props: GuideProps) => (
  <Guide name="near" picture="guidePictureNearby" height={333} {...props} />
);

/** Two pictures; who has seen enough leaves after the first. */
export function FeedGuide(props: GuideProps) {
  const [next, setNext] = useState(false);
  if (next) return <Guide name="feed" picture="guidePictureFeedButtons" height={275} {...props} />;
  return (
    <Guide name="feed" picture="guidePictureFeedTabs" height={275} onNext={() => setNext(true)} {...props} />
  );
}

interface PictureProps extends GuideProps {
  name: string;
  picture: TextKey;
  /** Keeps the button in its place while the picture is on its way. */
  height: number;
  onNext?: () => void;
}

/** Explains a screen once, with a picture in the language in force. */
const Guide = observer(function Guide(props: PictureProps) {
  return (
    <div className={`${styles.guide} ${styles[props.name]}`} data-testid={`guide_${props.name}`}>
      <AppImage source="asset" path={t(props.picture)} width={375} height={props.height} />
      <div className={styles.button}>
        <GuideButton text="guideGotIt" onClick={props.onDismiss} />
        {props.onNext && <GuideButton text="next" onClick={props.onNext} />}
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
