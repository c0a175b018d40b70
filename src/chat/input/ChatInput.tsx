import { observer } from 'mobx-react-lite';
import { useBackHandler } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { RichInput } from '@/ui_kit/richtext/RichInput';
import { StickerPanel } from '../stickers/StickerPanel';
import styles from './ChatInput.module.css';
import type { ChatInputTarget } from './ChatInputModel';
import { FunctionBar } from './FunctionBar';
import { FunctionPanel } from './FunctionPanel';
import { QuoteStrip } from './QuoteStrip';

/** The foot of a chat: the quoted message, the text, and what else can be sent. */
export const ChatInput = observer(function ChatInput({ target }: { target: ChatInputTarget }) {
  const { draft, panels, quote } = target;
  const { panel } = panels;
  useBackHandler(panel && (() => panels.close()));
  const emojiOpen = panel === 'emoji';
  return (
    <div className={styles.foot} data-testid="chat_pannel_bar">
      {quote && <QuoteStrip quote={quote} onClear={target.clearQuote} onShow={target.showQuoted} />}
      <div className={styles.row}>
        <div className={styles.box}>
          <RichInput
            input={draft}
            hint={t('text00278')}
            action="send"
            onSubmit={() => void target.sendText()}
            className={styles.text}
            testId="chat_text"
          />
          <Pressable
            label={t(emojiOpen ? 'showKeyboard' : 'text00272')}
            className={styles.toggle}
            onClick={() => panels.toggle('emoji')}
          >
            <Icon name={`assets/images/convo_${emojiOpen ? 'keyboard' : 'emoji'}_24.png`} width={24} />
          </Pressable>
        </div>
      </div>
      {!emojiOpen && <FunctionBar target={target} />}
      {emojiOpen && <StickerPanel target={target} />}
      {panel === 'functions' && <FunctionPanel functions={target.functions} />}
    </div>
  );
});
