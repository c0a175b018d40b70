/*
 * Lets the user edit the bio and closes with the new text, or without a result if the user leaves.
 * `BioController` owns the input and hands unfinished text to autosave, which can put it back into
 * the input. The component derives the counter, the look of the button and the question about
 * discarding from that input.
 */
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
import { ensureNoBannedWords } from '../ensureNoBannedWords';
import { DoneButton } from './DoneButton';
import styles from './TextPages.module.css';

const MAX_LENGTH = 256;
/** The counter of remaining characters turns red at this number. */
const LOW_COUNT = 5;

class BioController implements PageController {
  readonly input = new RichInputState(MAX_LENGTH, ['topic']);

  constructor(
    private readonly services: Services,
    private readonly savedText: string,
  ) {
    // The saved bio goes in first. Autosaved text can replace it later, through the callback in
    // `ready`.
    this.input.reset(savedText);
    this.input.focus();
  }

  ready(): Disposer[] {
    const { services, input, savedText } = this;
    // `autosaveText` deletes the saved text when the page closes.
    const read = () => (input.text === savedText ? '' : input.text);
    return [
      autosaveText(services, services.currentUser.unsentKey('bio_text'), read, (text) => input.reset(text)),
    ];
  }
}

export default observer(function BioPage({ options }: { options: { text: string } }) {
  const close = useClose<string>();
  const { input } = usePageController((services) => new BioController(services, options.text));
  // `length` counts UTF-16 units, so many emoji use up two or more. With 250 units, 6 remain and
  // the counter looks normal; with 251, 5 remain and it turns red.
  const remaining = MAX_LENGTH - input.text.length;
  // Don't trim the text, because the space after a topic belongs to the topic.
  const bio = isBlank(input.text) ? '' : input.text;
  // Compares the text after the blank check, so typing only spaces into an empty bio isn't a
  // change, while blanking an existing bio is.
  const isUnchanged = bio === options.text;
  const submit = async () => {
    if (isUnchanged) return showToast(t('noChanges'));
    // If the check fails, the page stays open with the text, so that the user can correct it.
    if (await ensureNoBannedWords(bio)) close(bio);
  };
  useConfirmDiscard(!isUnchanged);
  return (
    <Page
      title={t('editBio')}
      end={<DoneButton looksDisabled={isUnchanged} onClick={submit} />}
      scrolls={false}
      bottom={
        <p className={styles.left} data-few={remaining <= LOW_COUNT}>
          {remaining}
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
