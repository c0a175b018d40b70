import { observer } from 'mobx-react-lite';
import { type CSSProperties, type ReactNode, useEffect, useState } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { usePastedFiles } from '@/media/usePastedFiles';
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
  /** Floats directly above the input bar. */
  children?: ReactNode;
}

/** A chat's input bar with its panels. `useSlide` expects the message list to be the element before it. */
export const ChatInput = observer(function ChatInput({ target, children }: ChatInputProps) {
  const { draft, panels, quote } = target;
  const { panel, keyboard } = panels;
  const emojiOpen = panel === 'emoji';
  // The sticker panel loads many images, so it is mounted when first opened, and stays mounted.
  const [emojiMounted, setEmojiMounted] = useState(false);
  if (emojiOpen && !emojiMounted) setEmojiMounted(true);
  const { bar, panelArea } = useSlide(panels);
  useEffect(() => watchKeyboard(keyboard, draft), [keyboard, draft]);
  usePastedFiles(target.functions.find(({ title }) => title === 'album')?.run);
  useTypeAnywhere(draft);
  useBackHandler(panel && (() => panels.close()));
  return (
    <div
      ref={bar}
      className={styles.bar}
      data-testid="chat_pannel_bar"
      style={
        {
          '--keyboard': keyboard.lastHeight && px(keyboard.lastHeight),
          '--covered': px(keyboard.currentHeight),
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
            {target.voice && panels.isVoiceMode && <HoldToTalk voice={target.voice} />}
            <div className={styles.box} hidden={panels.isVoiceMode}>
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
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the handler only keeps the focus in the text field */}
      <div
        ref={panelArea}
        className={styles.panelArea}
        data-plain={target.isPlain}
        data-open={panels.reservesSpace}
        onMouseDown={(event) => event.preventDefault()}
      >
        <div className={`${styles.panel} ${styles.emoji}`} data-open={emojiOpen}>
          {emojiMounted && <StickerPanel target={target} />}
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
