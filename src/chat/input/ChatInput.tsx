import { observer } from 'mobx-react-lite';
import { type CSSProperties, type ReactNode, useEffect, useState } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { useFilesFromElsewhere } from '@/media/useFilesFromElsewhere';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { RichInput } from '@/ui_kit/richtext/RichInput';
import { useTypeAnywhere } from '@/ui_kit/richtext/useTypeAnywhere';
import { StickerPanel } from '../stickers/StickerPanel';
import { HoldToTalk } from '../voice/HoldToTalk';
import styles from './ChatInput.module.css';
import type { ChatInputTarget } from './ChatInputTarget';
import { FunctionBar } from './FunctionBar';
import { FunctionPanel } from './FunctionPanel';
import { PlainInput, PlainPanel } from './PlainInput';
import { QuoteStrip } from './QuoteStrip';
import { useSlide } from './useSlide';
import { watchKeyboard } from './watchKeyboard';

interface ChatInputProps {
  target: ChatInputTarget;
  /** What hovers right above it. */
  children?: ReactNode;
}

/** The foot of a chat: the quoted message, the text, and what else can be sent. The messages stand right above it. */
export const ChatInput = observer(function ChatInput({ target, children }: ChatInputProps) {
  const { draft, panels, quote } = target;
  const { panel, keyboard } = panels;
  const emojiOpen = panel === 'emoji';
  // Its many pictures are fetched when it first opens, and stay.
  const [emojiSeen, setEmojiSeen] = useState(false);
  if (emojiOpen && !emojiSeen) setEmojiSeen(true);
  const { foot, room } = useSlide(panels);
  useEffect(() => watchKeyboard(keyboard, draft), [keyboard, draft]);
  useFilesFromElsewhere(target.functions.find(({ title }) => title === 'album')?.run);
  useTypeAnywhere(draft);
  useBackHandler(panel && (() => panels.close()));
  return (
    <div
      ref={foot}
      className={styles.foot}
      data-testid="chat_pannel_bar"
      style={
        {
          '--keyboard': keyboard.height && px(keyboard.height),
          '--covered': px(keyboard.covered),
        } as CSSProperties
      }
    >
      {children}
      {quote && <QuoteStrip quote={quote} onClear={target.clearQuote} onShow={target.showQuoted} />}
      {target.isPlain ? (
        <PlainInput target={target} />
      ) : (
        <>
          <div className={styles.row}>
            {target.voice && panels.isTalking && <HoldToTalk voice={target.voice} />}
            <div className={styles.box} hidden={panels.isTalking}>
              <RichInput
                input={draft}
                hint={t(target.hint)}
                action="send"
                onSubmit={() => void target.sendText()}
                className={styles.text}
                testId="chat_text"
              />
              <Pressable
                label={t(emojiOpen ? 'showKeyboard' : 'sticker')}
                className={styles.toggle}
                keepsFocus
                onClick={() => panels.toggle('emoji')}
              >
                <Icon name={`assets/images/convo_${emojiOpen ? 'keyboard' : 'emoji'}_24.svg`} width={24} />
              </Pressable>
            </div>
          </div>
          <FunctionBar target={target} />
        </>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: with real keys one goes on typing after a click here */}
      <div
        ref={room}
        className={styles.room}
        data-plain={target.isPlain}
        data-open={panels.hasRoom}
        onMouseDown={(event) => event.preventDefault()}
      >
        <div className={`${styles.panel} ${styles.emoji}`} data-open={emojiOpen}>
          {emojiSeen && <StickerPanel target={target} />}
        </div>
        <div className={styles.panel} data-open={panel === 'functions'}>
          {target.isPlain ? (
            <PlainPanel functions={target.functions} />
          ) : (
            <FunctionPanel functions={target.functions} />
          )}
        </div>
      </div>
    </div>
  );
});

const px = (pixels: number) => `${pixels}px`;
