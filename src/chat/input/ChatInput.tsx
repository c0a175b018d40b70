import { observer } from 'mobx-react-lite';
import { type CSSProperties, type ReactNode, useEffect, useState } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { usePastedFiles } from '@/media/usePastedFiles';
import { useTypeAnywhere } from '@/ui_kit/richtext/useTypeAnywhere';
import { StickerPanel } from '../stickers/StickerPanel';
import styles from './ChatInput.module.css';
import type { ChatInputTarget } from './ChatInputTarget';
import { FullInput } from './FullInput';
import { FunctionPanel } from './FunctionPanel';
import type { PhoneKeyboard } from './PhoneKeyboard';
import { PlainInput, PlainPanel } from './PlainInput';
import { QuoteStrip } from './QuoteStrip';
import { usePanelAnimation } from './usePanelAnimation';
import { watchKeyboard } from './watchKeyboard';

interface ChatInputProps {
  target: ChatInputTarget;
  /** Content that floats directly above the input bar. */
  children?: ReactNode;
}

/**
 * The input bar at the bottom of a chat, with panels that open instead of the keyboard. Group and support chats
 * have a plain one, without stickers and voice messages.
 */
export const ChatInput = observer(function ChatInput({ target, children }: ChatInputProps) {
  const { input, panels, quote, isPlain } = target;
  const { keyboard } = panels;
  const { barRef, panelAreaRef } = usePanelAnimation(panels);
  useEffect(() => watchKeyboard(keyboard, input), [keyboard, input]);
  usePastedFiles(target.functions.find(({ acceptsFiles }) => acceptsFiles)?.run);
  useTypeAnywhere(input);
  useBackHandler(panels.panel && panels.closePanel);
  return (
    <div ref={barRef} className={styles.bar} data-testid="chat_pannel_bar" style={keyboardHeights(keyboard)}>
      {children}
      {quote && <QuoteStrip quote={quote} onClear={target.clearQuote} onShow={target.showQuoted} />}
      {isPlain ? <PlainInput target={target} /> : <FullInput target={target} />}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the handler only keeps the focus in the text field */}
      <div
        ref={panelAreaRef}
        className={styles.panelArea}
        data-plain={isPlain}
        data-open={panels.reservesSpace}
        onMouseDown={(event) => event.preventDefault()}
      >
        {!isPlain && <EmojiPanel target={target} />}
        <div className={styles.panel} data-open={panels.panel === 'functions'}>
          {isPlain ? (
            <PlainPanel functions={target.functions} />
          ) : (
            <FunctionPanel functions={target.functions} />
          )}
        </div>
      </div>
    </div>
  );
});

/**
 * The panel contains many images, so it is only mounted when the user first opens it. Afterwards, it stays
 * mounted.
 */
const EmojiPanel = observer(function EmojiPanel({ target }: { target: ChatInputTarget }) {
  const isOpen = target.panels.panel === 'emoji';
  const [isMounted, setMounted] = useState(isOpen);
  if (isOpen && !isMounted) setMounted(true);
  return (
    <div className={`${styles.panel} ${styles.emoji}`} data-open={isOpen}>
      {isMounted && <StickerPanel target={target} />}
    </div>
  );
});

function keyboardHeights({ lastHeight, currentHeight }: PhoneKeyboard): CSSProperties {
  return {
    '--keyboard': lastHeight && `${lastHeight}px`,
    '--covered': `${currentHeight}px`,
  } as CSSProperties;
}
