/*
 * Renders the bar for switching between the root tabs. The root controller supplies the tabs and
 * the shown one, and a tap only reports the tab's name back to it; the bar changes once the
 * controller's state does.
 */
import { observer } from 'mobx-react-lite';
import type { RootTab } from '@/app/navigation/RootTab';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { CountBadge } from '@/ui_kit/motion/CountBadge';
import styles from './BottomBar.module.css';
import type { RootController } from './RootController';

export const BottomBar = observer(function BottomBar({ root }: { root: RootController }) {
  // Without a current tab, `data-clear` is undefined and React leaves the attribute out.
  return (
    <nav className={styles.bar} data-clear={root.currentTab?.extendsUnderBar} data-testid="navigation">
      {root.tabs.map((tab) => (
        <Item
          key={tab.name}
          tab={tab}
          selected={tab.name === root.shownTab}
          onTap={() => root.onTabSelected(tab.name)}
        />
      ))}
    </nav>
  );
});

interface ItemProps {
  tab: RootTab;
  selected: boolean;
  onTap: () => void;
}

const Item = observer(function Item({ tab, selected, onTap }: ItemProps) {
  // A tab without a badge counts as 0, and no badge is drawn for 0. The badge becomes wide with
  // the second digit: 9 is still narrow, 10 is wide.
  const count = tab.badge?.(useServices()) ?? 0;
  return (
    <Pressable
      className={styles.item}
      aria-current={selected ? 'page' : undefined}
      onClick={onTap}
      data-testid={`tab_${tab.name}`}
    >
      <span className={styles.icon}>
        {/* Both icons are always rendered, so that a tap switches them without a delay. */}
        <Icon name={`assets/images/nav_${tab.name}_false.svg`} width={25} className={styles.plain} />
        <Icon name={`assets/images/nav_${tab.name}_true.svg`} width={25} className={styles.chosen} />
        {count > 0 && (
          <CountBadge className={styles.badge} count={count} duration={200} data-wide={count > 9} />
        )}
      </span>
      <span className={styles.label}>{t(tab.label)}</span>
    </Pressable>
  );
});
