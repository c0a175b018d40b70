/*
 * Shows the step that the controller is in, and switches from trimming to the cover when `cutClip`
 * changes `step`.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { VideoCoverStep } from './VideoCoverStep';
import { VideoEditController } from './VideoEditController';
import { VideoTrimStep } from './VideoTrimStep';

/**
 * `close` receives the result of `finish`, so confirming closes the page with the video and its
 * clip. A `clip` passed in restores an earlier selection.
 */
export default observer(function VideoEditPage({ asset, clip }: PageProps<'/other_common_video_edit'>) {
  const close = useClose();
  const editor = usePageController(
    (services, signal) => new VideoEditController(services, signal, asset, close, clip),
  );
  return editor.step === 'trim' ? <VideoTrimStep editor={editor} /> : <VideoCoverStep editor={editor} />;
});
