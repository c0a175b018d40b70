/*
 * Provides a text field with a single button beside it, and the panel of functions which that
 * button stands for. The two components don't call each other: the button toggles `functions` in
 * `panels`, and `PlainPanel` draws its tiles whenever it is mounted. Text goes out through
 * `target.sendText()`, everything else through the `run` of a tile.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { RichInput } from '@/ui_kit/richtext/RichInput';
import type { ChatInputTarget } from './ChatInputTarget';
import styles from './PlainInput.module.css';

/** The input bar of group and support chats: a text field, and a button that opens `PlainPanel`. */
export const PlainInput = observer(function PlainInput({ target }: { target: ChatInputTarget }) {
  const { input, panels } = target;
  // Switches the icon and `aria-expanded`. A tap while this is true closes the panel and focuses
  // the text field.
  const isOpen = panels.panel === 'functions';
  return (
    <div className={styles.row}>
      <RichInput
        input={input}
        hint={t(target.hint)}
        action="send"
        onSubmit={() => void target.sendText()}
        className={styles.text}
        testId="chat_text"
      />
      <Pressable
        className={styles.more}
        label={t('more')}
        aria-expanded={isOpen}
        keepsFocus
        onClick={() => panels.toggle('functions')}
      >
        <Icon name={`assets/images/convo_bottom_${isOpen ? 'close' : 'add'}_24.svg`} width={24} />
      </Pressable>
    </div>
  );
});

/** The panel with the camera and album buttons in group and support chats. */
export const PlainPanel = observer(function PlainPanel({ functions }: Pick<ChatInputTarget, 'functions'>) {
  // Unlike `FunctionPanel`, this ignores `place` and `isNew`, so an entry meant for the bar would
  // appear here as well.
  return (
    <div className={styles.panel} data-testid="function_panel">
      {functions.map(({ title, icon, run }) => (
        <Pressable key={title} className={styles.tile} onClick={() => void run()}>
          <Icon name={icon} width={29} />
          {t(title)}
        </Pressable>
      ))}
    </div>
  );
});
