import { observer } from 'mobx-react-lite';
import type { Disposer, PageController } from '@/app/navigation/Layer';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import type { Services } from '@/app/services';
import { autosaveText } from '@/app/stores/autosaveDraft';
import { t } from '@/app/texts/texts';
import { useConfirmDiscard } from '@/ui_kit/dialogs/confirmDiscard';
import { showToast } from '@/ui_kit/feedback/overlay';
import { Page } from '@/ui_kit/layout/Page';
import { RichInput } from '@/ui_kit/richtext/RichInput';
import { RichInputState } from '@/ui_kit/richtext/RichInputState';
import { isBlank } from '@/ui_kit/text/isBlank';
import { mayBeSaid } from '../mayBeSaid';
import { DoneButton } from './DoneButton';
import styles from './TextPages.module.css';

const MAX_LENGTH = 256;
/** The count turns red when so little is left. */
const FEW = 5;

class BioController implements PageController {
  readonly input = new RichInputState(MAX_LENGTH, ['topic']);

  constructor(
    private readonly services: Services,
    private readonly before: string,
  ) {
    this.input.reset(before);
    this.input.focus();
  }

  ready(): Disposer[] {
    const { services, input, before } = this;
    const read = () => (input.text === before ? '' : input.text);
    return [
      autosaveText(services, services.currentUser.unsentKey('bio_text'), read, (text) => input.reset(text)),
    ];
  }
}

/** Answers with what the user says of himself now, which may be nothing. */
export default observer(function BioPage({ options }: { options: { text: string } }) {
  const close = useClose<string>();
  const { input } = usePageController((services) => new BioController(services, options.text));
  const left = MAX_LENGTH - input.text.length;
  // The space at its end belongs to a topic.
  const said = isBlank(input.text) ? '' : input.text;
  const isSame = said === options.text;
  const submit = async () => {
    if (isSame) return showToast(t('noChanges'));
    if (await mayBeSaid(said)) close(said);
  };
  useConfirmDiscard(!isSame);
  return (
    <Page
      title={t('editBio')}
      end={<DoneButton isPale={isSame} onClick={submit} />}
      scrolls={false}
      bottom={
        <p className={styles.left} data-few={left <= FEW}>
          {left}
        </p>
      }
      testId="edit_intro"
    >
      <RichInput
        className={styles.bio}
        input={input}
        hint={t('bioHint')}
        label={t('bio')}
        maxLines={MAX_LENGTH}
      />
    </Page>
  );
});
