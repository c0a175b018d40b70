/*
 * Shows the perk groups as chips and the perks of the selected group as tiles. The selected group
 * lives in VipPurchaseController, and perksInGroup also looks at the selected plan, so the tiles
 * change with either of them. Tapping a tile opens VipIntroPanel in a bottom sheet with the same
 * controller.
 */
import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { AppImage } from '@/ui_kit/images/AppImage';
import { perkGroups, type VipPerk } from './perks';
import { usePerkIcon } from './usePerkIcon';
import { VipIntroPanel } from './VipIntroPanel';
import styles from './VipPerksSection.module.css';
import type { VipPurchaseController } from './VipPurchaseController';

/** Lists the perks of a membership. Tapping one opens its explanation. */
export const VipPerksSection = observer(function VipPerksSection(props: { purchase: VipPurchaseController }) {
  const { purchase } = props;
  const { selectedPerkGroup: group } = purchase;
  // The group and the perk only set where the panel starts. Nothing here waits for the sheet, so
  // its result is discarded.
  const explain = (perk: VipPerk) =>
    void showRoundedBottomSheet(
      <VipIntroPanel purchase={purchase} initialGroup={group} initialPerk={perk} />,
    );
  // The index of a chip is its position in perkGroups, which perksInGroup and initialGroup use as
  // well. Sorting or filtering the chips here would pair titles with the wrong perks.
  return (
    <section>
      <h2 className={styles.heading}>{t('vipPerks')}</h2>
      <div className={styles.chips}>
        {perkGroups.map(({ title }, index) => (
          <Pressable
            key={title}
            className={styles.chip}
            aria-pressed={index === group}
            onClick={() => purchase.selectPerkGroup(index)}
          >
            {t(title)}
          </Pressable>
        ))}
      </div>
      <div className={styles.perks}>
        {purchase.perksInGroup(group).map((perk) => (
          <VipPerkTile key={perk.icon} perk={perk} onClick={() => explain(perk)} />
        ))}
      </div>
    </section>
  );
});

/**
 * The number of tiles varies with the group and the plan, so usePerkIcon must be called inside
 * each tile and not in the loop of the section.
 */
const VipPerkTile = observer(function VipPerkTile({ perk, onClick }: { perk: VipPerk; onClick: () => void }) {
  const icon = usePerkIcon(perk.icon);
  const { title, badge } = perk.offer;
  // The badge is both a class name and part of a file name: 'hot' loads vip_center_hot.svg with a
  // height of 17, and any other badge gets 14.
  return (
    <Pressable className={styles.perk} onClick={onClick}>
      <span className={styles.disc}>
        <AppImage source="asset" path="assets/images/vip_power_bg.svg" width={35} height={35} />
        <AppImage className={styles.icon} source="asset" path={icon} width={25} height={25} />
        {badge && (
          <AppImage
            className={styles[badge]}
            source="asset"
            path={`assets/images/vip_center_${badge}.svg`}
            width={27}
            height={badge === 'hot' ? 17 : 14}
          />
        )}
      </span>
      <span className={styles.name}>{t(title)}</span>
    </Pressable>
  );
});
