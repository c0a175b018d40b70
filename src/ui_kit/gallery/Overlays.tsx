import { AppButton } from '../buttons/AppButton';
import { CallConfirmDialog } from '../dialogs/CallConfirmDialog';
import { showConfirmDialog } from '../dialogs/showConfirmDialog';
import { showRoundedBottomSheet } from '../dialogs/showRoundedBottomSheet';
import { showTipDialog } from '../dialogs/showTipDialog';
import { hideLoading, showLoading, showToast } from '../feedback/overlay';
import styles from './gallery.module.css';
import { Section } from './Section';

const openers = {
  Toast: () => showToast('手机号有误，请检查后重试'),
  Loading: () => {
    showLoading();
    setTimeout(hideLoading, 1500);
  },
  Tip: () => showTipDialog('已是最新版本'),
  Confirm: () => showConfirmDialog({ title: '退出登录', content: '退出后，您将无法查看、发布动态或评论。' }),
  Sheet: () => showRoundedBottomSheet(<CallConfirmDialog phone="13800138000" />),
};

export function Overlays() {
  return (
    <Section title="Over the page">
      <div className={styles.two}>
        {Object.entries(openers).map(([name, open]) => (
          <AppButton key={name} kind="secondary" height={38} radius={19} labelSize={13} onClick={open}>
            {name}
          </AppButton>
        ))}
      </div>
    </Section>
  );
}
