/*
 * Maps button labels to functions that open one overlay each, and renders them through `Buttons`.
 * Toasts and the loading indicator go through the shared overlay, banners through `banners` under
 * a key, and sheets receive their content as an element. The contents are samples: apart from
 * closing themselves, they have no effect on the app.
 */
import { useState } from 'react';
import { useClose } from '@/app/navigation/useLayer';
import { ActionRow, ActionSheet } from '../dialogs/ActionSheet';
import { CallConfirmDialog } from '../dialogs/CallConfirmDialog';
import { SheetHeader } from '../dialogs/SheetHeader';
import { showConfirmDialog } from '../dialogs/showConfirmDialog';
import { showFaceVerifyPopup } from '../dialogs/showFaceVerifyPopup';
import { showRoundedBottomSheet } from '../dialogs/showRoundedBottomSheet';
import { showTipDialog } from '../dialogs/showTipDialog';
import { banners } from '../feedback/banners';
import { FresherBanner } from '../feedback/FresherBanner';
import { MessageBanner } from '../feedback/MessageBanner';
import { hideLoading, showLoading, showTipBanner, showToast } from '../feedback/overlay';
import { DateWheels } from '../inputs/DateWheels';
import { Buttons } from './Buttons';
import { Section } from './Section';

/**
 * The key passed to `dismiss` must be the one that `openers` uses in `banners.show`, or a tap
 * would not close this banner. The same holds for `fresher` below.
 */
const message = (
  <MessageBanner
    name="林屿"
    avatar=""
    preview="今晚一起去江边拍照吗？"
    onTap={() => banners.dismiss('message')}
  />
);
const fresher = <FresherBanner kind="user" avatar="" title="南风" onTap={() => banners.dismiss('fresher')} />;

/**
 * A component of its own because `useClose` is a hook and has to run inside the opened sheet.
 * Cancel and confirm both just close it, so the chosen date is dropped.
 */
function DateSheet() {
  const close = useClose();
  const [date, setDate] = useState(new Date(2000, 0, 1));
  // Months count from 0, so the range runs from 1 January 1950 to 31 December 2007. The initial
  // date, 1 January 2000, lies within it.
  const range = { first: new Date(1950, 0, 1), last: new Date(2007, 11, 31) };
  return (
    <>
      <SheetHeader title="出生日期" onCancel={() => close()} onConfirm={() => close()} />
      <DateWheels value={date} range={range} onChange={setDate} />
    </>
  );
}

const actions = (
  <ActionSheet>
    <ActionRow checked>所有人可见</ActionRow>
    <ActionRow>仅自己可见</ActionRow>
    <ActionRow isDestructive>删除</ActionRow>
  </ActionSheet>
);

const openers = {
  Toast: () => showToast('手机号有误，请检查后重试'),
  // Stays for 10 seconds instead of the default 3 and blocks the page, unlike the plain toast
  // above.
  Failure: () => showToast('服务暂不可用，请稍后重试', { durationMs: 10_000, modal: true }),
  Notice: () => showTipBanner('提示', '无法打开下载页面'),
  Loading: () => {
    // Also closes a visible toast, which would otherwise hide the indicator.
    showLoading();
    // Nothing else ends this loading state, so the timer has to, after 1.5 seconds.
    setTimeout(hideLoading, 1500);
  },
  Tip: () => showTipDialog('已是最新版本'),
  Confirm: () => showConfirmDialog({ title: '退出登录', content: '退出后，您将无法查看、发布动态或评论。' }),
  Verify: () => showFaceVerifyPopup('使用该功能前需先完成认证。录制一段自拍视频，与头像一致即可通过认证！'),
  Message: () => banners.show('message', { durationMs: 3000, content: message }),
  Newcomer: () => banners.show('fresher', { durationMs: 8000, content: fresher }),
  Sheet: () => showRoundedBottomSheet(<CallConfirmDialog phone="13800138000" />),
  Actions: () => showRoundedBottomSheet(actions),
  Date: () => showRoundedBottomSheet(<DateSheet />),
};

/** The section of the UI kit's gallery that opens toasts, banners, dialogs and sheets. */
export function Overlays() {
  return (
    <Section title="Overlays">
      <Buttons actions={openers} />
    </Section>
  );
}
