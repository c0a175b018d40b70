import type { AuthPageLayout } from '@/device/sdk/carrier';

/** How the carrier's page looks. It is Chinese in every language, as the carriers' own terms on it are. */
export const authPageLayout: AuthPageLayout = {
  iOSConfig: { manualDismiss: true },
  androidPortraitConfig: {
    navCloseImgPath: 'images/common_left.svg',
    navCloseImgWidth: 44,
    navCloseImgHeight: 44,
    navCloseImgOffsetX: 0,
    logoHidden: true,

    numberColorIdName: 'black',
    numberSize: 27,
    numberOffsetY: 194,
    numberHidden: false,
    numberBold: true,

    sloganOffsetY: 240,
    sloganTextSize: 13,
    sloganTextColor: 'operation',
    sloganAlignParentRight: false,
    sloganHidden: false,
    sloganTextBold: false,

    loginBtnImgIdName: 'btn_bg',
    loginBtnTextColorIdName: 'white',
    loginBtnTextSize: 14,
    loginBtnWidth: 307,
    loginBtnHeight: 44,
    loginBtnOffsetY: 281,
    loginBtnTextStringName: '同意并继续',
    loginBtnTextBold: true,

    switchAccColorIdName: 'black',
    switchAccTextSize: 13,
    switchAccHidden: false,
    switchAccOffsetY: 348,
    switchAccText: '其他手机号登录',
    switchAccTextBold: true,

    agreementOffsetY: 628,
    agreementGravityLeft: false,
    agreementBaseTextColor: 'grey',
    agreementTextSize: 11,
    agreementTextStartString: '我已阅读并同意',
    agreementTextEndString: ' ',
    agreementPageTitleString: '协议内容',
    agreementPageTitleTextSize: 12,
    agreementPageTitleTextColor: 'black',
  },
  androidLandscapeConfig: {},
};
