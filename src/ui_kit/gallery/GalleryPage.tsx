import { Page } from '../layout/Page';
import { Basics } from './Basics';
import { Controls } from './Controls';
import { Demos } from './Demos';
import { Lists } from './Lists';
import { Overlays } from './Overlays';
import { People } from './People';
import { Texts } from './Texts';

/** Shows all components of the UI kit in their different states. Exists only in development builds. */
export default function GalleryPage() {
  return (
    <Page title="UI kit" onBack={false} testId="gallery">
      <Basics />
      <Controls />
      <Lists />
      <People />
      <Texts />
      <Overlays />
      <Demos />
    </Page>
  );
}
