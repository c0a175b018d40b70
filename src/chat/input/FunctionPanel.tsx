/*
 * Draws a tile with a picture and a title for each function meant for the panel, and starts the
 * function on a tap. It holds no state, and running a function doesn't close the panel here.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import type { ChatFunction } from './ChatInputTarget';
import styles from './FunctionPanel.module.css';
import { NewMark } from './NewMark';

interface FunctionPanelProps {
  /**
   * May be the chat's whole list: entries with the place `bar` are skipped when the tiles are
   * drawn.
   */
  functions: readonly ChatFunction[];
}

/** The panel for functions that have no button in `FunctionBar`. */
export const FunctionPanel = observer(function FunctionPanel({ functions }: FunctionPanelProps) {
  // `run` gets no files here, and its promise isn't awaited, so a tile doesn't show that its
  // function is busy.
  return (
    <div className={styles.panel} data-testid="function_panel">
      {functions.map(
        ({ place, title, icon, isNew, run }) =>
          place === 'panel' && (
            <Pressable key={title} className={styles.tile} onClick={() => void run()}>
              <span className={styles.picture}>
                <Icon name={icon} width={32} />
              </span>
              {t(title)}
              {isNew && <NewMark className={styles.new} />}
            </Pressable>
          ),
      )}
    </div>
  );
});
