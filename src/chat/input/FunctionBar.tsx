/*
 * Splits the chat's functions by `place`: entries for the bar become buttons that run at once,
 * while the others only decide whether a "More" button appears. Taps on the voice and "More"
 * buttons go to `panels`, and the observed mode comes back as changed icons and labels.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import type { ChatInputTarget } from './ChatInputTarget';
import styles from './FunctionBar.module.css';
import { NewMark } from './NewMark';

/** The buttons below the text field. The last one opens `FunctionPanel`. */
export const FunctionBar = observer(function FunctionBar({ target }: { target: ChatInputTarget }) {
  const { functions, panels } = target;
  // If this is empty, there is no "More" button. It also decides on the "new" badge, which shows
  // only while the functions panel is closed.
  const more = functions.filter(({ place }) => place === 'panel');
  const open = panels.panel === 'functions';
  // The bar is inert while the emoji panel is open, so its buttons take neither clicks nor focus.
  // Titles serve as React keys and must therefore be unique within `functions`.
  return (
    <div className={styles.bar} inert={panels.panel === 'emoji'}>
      {target.voice && (
        <Pressable
          className={styles.cell}
          label={t(panels.isVoiceMode ? 'showKeyboard' : 'voice')}
          onClick={() => panels.toggleVoiceMode()}
        >
          <Icon name={`assets/svgs/convo_${panels.isVoiceMode ? 'keyboard' : 'audio'}.svg`} width={29} />
        </Pressable>
      )}
      {functions.map(
        ({ place, title, icon, run }) =>
          place === 'bar' && (
            <Pressable key={title} className={styles.cell} label={t(title)} onClick={() => void run()}>
              <Icon name={icon} width={29} />
            </Pressable>
          ),
      )}
      {more.length > 0 && (
        <Pressable
          className={styles.cell}
          label={t('more')}
          aria-expanded={open}
          keepsFocus
          onClick={() => panels.toggle('functions')}
        >
          <span className={styles.more}>
            <Icon name={`assets/svgs/convo_more_${open ? 'close' : 'add'}.svg`} width={13} />
          </span>
          {!open && more.some(({ isNew }) => isNew) && <NewMark className={styles.new} />}
        </Pressable>
      )}
    </div>
  );
});
