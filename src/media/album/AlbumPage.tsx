import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import type { GalleryAsset } from '@/device/gallery';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { Page } from '@/ui_kit/layout/Page';
import { useReachedEnd } from '@/ui_kit/lists/useReachedEnd';
import { AlbumCell } from './AlbumCell';
import { AlbumController, type AlbumOptions } from './AlbumController';
import styles from './AlbumPage.module.css';

export default observer(function AlbumPage({ options }: { options: AlbumOptions }) {
  const close = useClose<GalleryAsset[]>();
  const album = usePageController(({ device }) => new AlbumController(device.gallery, options, close));
  const { picksOne, selection } = album;
  const done = (
    <AppButton
      className={styles.done}
      height={30}
      radius={15}
      labelSize={13}
      disabled={selection.length === 0}
      onClick={() => album.confirm()}
    >
      {selection.length > 0 ? `${t('text00324')} (${selection.length})` : t('text00324')}
    </AppButton>
  );
  return (
    <Page title={t('text00260')} start={<NavBackButton closes />} end={!picksOne && done} testId="album">
      <div className={styles.grid}>
        <Pressable className={styles.browse} press="none" onClick={() => album.browse()}>
          <Icon name="assets/images/post_album_29.png" width={29} color="var(--icon)" />
          {t('text00107')}
        </Pressable>
        {album.shown.map((entry) => (
          <AlbumCell key={entry.path} album={album} entry={entry} />
        ))}
      </div>
      <More album={album} />
    </Page>
  );
});

const More = observer(function More({ album }: { album: AlbumController }) {
  const end = useRef<HTMLDivElement>(null);
  const reached = useReachedEnd(end);
  const { hasMore, shown } = album;
  useEffect(() => {
    if (reached && hasMore && shown) album.showMore();
  }, [album, reached, hasMore, shown]);
  return <div ref={end} />;
});
