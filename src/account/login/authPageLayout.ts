import { t } from '@/app/texts/texts';
import type { AuthPageLayout } from '@/device/sdk/carrier';

/** The layout of the carrier's login page. */
export const authPageLayout = (): AuthPageLayout => ({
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
    loginBtnTextStringName: t('agreeAndContinue'),
    loginBtnTextBold: true,

    switchAccColorIdName: 'black',
    switchAccTextSize: 13,
    switchAccHidden: false,
    switchAccOffsetY: 348,
    switchAccText: t('loginWithOtherPhone'),
    switchAccTextBold: true,

    agreementOffsetY: 628,
    agreementGravityLeft: false,
    agreementBaseTextColor: 'grey',
    agreementTextSize: 11,
    agreementTextStartString: t('carrierTermsRead'),
    agreementTextEndString: ' ',
    agreementPageTitleString: t('carrierTerms'),
    agreementPageTitleTextSize: 12,
    agreementPageTitleTextColor: 'black',
  },
  androidLandscapeConfig: {},
});
