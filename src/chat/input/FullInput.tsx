/*
 * Draws the input row from two shared objects on `target`: `input` is handed to the text field,
 * and `panels` decides what the row shows. Submitting calls `target.sendText()`, and the emoji
 * button only changes `panels`, whose new mode then redraws the row.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { RichInput } from '@/ui_kit/richtext/RichInput';
import { HoldToTalk } from '../voice/HoldToTalk';
import type { ChatInputTarget } from './ChatInputTarget';
import styles from './FullInput.module.css';
import { FunctionBar } from './FunctionBar';

/** The text field of a chat with one person. Below the field is the `FunctionBar`. */
export const FullInput = observer(function FullInput({ target }: { target: ChatInputTarget }) {
  const { input, panels, voice } = target;
  // The button shows where the next tap leads, not the current state: with the emoji panel open,
  // the same `toggle('emoji')` returns to the keyboard.
  const isEmojiOpen = panels.panel === 'emoji';
  // In voice mode the box is hidden, not removed, so `RichInput` stays mounted.
  return (
    <>
      <div className={styles.row}>
        {voice && panels.isVoiceMode && <HoldToTalk voice={voice} />}
        <div className={styles.box} hidden={panels.isVoiceMode}>
          <RichInput
            input={input}
            hint={t(target.hint)}
            action="send"
            onSubmit={() => void target.sendText()}
            className={styles.text}
            testId="chat_text"
          />
          <Pressable
            label={t(isEmojiOpen ? 'showKeyboard' : 'sticker')}
            className={styles.toggle}
            keepsFocus
            onClick={() => panels.toggle('emoji')}
          >
            <Icon name={`assets/images/convo_${isEmojiOpen ? 'keyboard' : 'emoji'}_24.svg`} width={24} />
          </Pressable>
        </div>
      </div>
      <FunctionBar target={target} />
    </>
  );
});
