import { Page } from '../layout/Page';
import { Basics } from './Basics';
import { Controls } from './Controls';
import { Demos } from './Demos';
import { Lists } from './Lists';
import { Overlays } from './Overlays';
import { People } from './People';
import { Texts } from './Texts';

/** Every piece of the kit in all its states, to judge the look by. Only development builds know this page. */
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
