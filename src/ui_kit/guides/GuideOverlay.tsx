import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { type TextKey, t } from '@/app/texts/texts';
import { AppButton } from '../buttons/AppButton';
import { AppImage } from '../images/AppImage';
import { preloadPictures } from '../images/assets';
import styles from './GuideOverlay.module.css';

interface GuideProps {
  /**
   * Called when the user closes the guide. The handler must remember that the guide was closed, so that it
   * doesn't appear again.
   */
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

/** A guide with two pictures. The user can also close it after the first one. */
export function FeedGuide(props: GuideProps) {
  const [isSecond, setSecond] = useState(false);
  preloadPictures(t('guidePictureFeedButtons'));
  if (isSecond) return <Guide name="feed" picture="guidePictureFeedButtons" height={275} {...props} />;
  return (
    <Guide
      name="feed"
      picture="guidePictureFeedTabs"
      height={275}
      onNext={() => setSecond(true)}
      {...props}
    />
  );
}

interface PictureGuideProps extends GuideProps {
  /** The guide's class in the style sheet. */
  name: string;
  picture: TextKey;
  /** The picture's height, which is reserved while it loads. */
  height: number;
  onNext?: () => void;
}

/** A picture that explains a screen. There is one for each language. */
const Guide = observer(function Guide(props: PictureGuideProps) {
  useBackHandler(props.onDismiss);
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
