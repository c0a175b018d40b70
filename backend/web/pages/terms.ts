/*
 * Holds the legal and help texts of the website in both languages. The home page lists the entries
 * in the order in which they stand here, and a request for a terms page looks up its entry by the
 * name in the URL. The reader's language then selects one half of each pair. The pin limit and the
 * Sparkle prices are inserted from the payment modules when this module loads, so the texts follow
 * those values without being edited.
 */
import { CallDuration } from '@/api/schema/gen/sns/v1/sns_pb';
import { MAX_PINS } from '../../payments/pins';
import { sparkleOffers } from '../../payments/sparkles';

/**
 * Picks the offers by their enum value, so the order of the offers doesn't matter. Each of the
 * three must exist, because the `call` text reads their prices while the module loads, and a
 * missing one would stop the import with an error. Only the prices come from here: the durations
 * in that text, such as 30 minutes, are written out by hand and have to be changed together with
 * the offers.
 */
const {
  [CallDuration.HalfHour]: halfHour,
  [CallDuration.TwoHours]: twoHours,
  [CallDuration.TwentyFourHours]: fullDay,
} = sparkleOffers;

/** The same text in Chinese and English. */
export type Bilingual = [zh: string, en: string];

/**
 * The title serves as the link on the home page, as the title of the document and as its heading.
 * The clauses become a numbered list, so moving or removing one renumbers those after it. Both are
 * inserted as plain strings and therefore escaped: a tag in a clause would appear as text. In each
 * pair the Chinese text must come first, and the compiler can't notice a swap because both are
 * strings. A new entry needs no other registration, since its key becomes its address and the home
 * page links to it.
 */
export interface Terms {
  title: Bilingual;
  clauses: Bilingual[];
}

/** Served at /terms/NAME.html. */
export const terms: Record<string, Terms> = {
  user: {
    title: ['用户协议', 'Terms of User Service'],
    clauses: [
      [
        'Quon 面向年满 18 周岁的成年人。注册即表示你确认自己已满 18 周岁。',
        'Quon is for adults. By signing up, you confirm that you are 18 or older.',
      ],
      [
        '请使用本人的手机号注册。账号归你使用，不得出租、转让或出售。',
        'Sign up with your own phone number. Your account is yours to use, not to rent out or sell.',
      ],
      [
        '你发布的内容仍归你所有。你允许我们在 Quon 内向你选择的人展示它们。',
        'What you publish remains yours. You allow us to show it within Quon to the people you choose.',
      ],
      [
        '尊重他人。骚扰、欺诈、冒充他人和未经同意公开他人隐私都会导致账号受限或封禁。',
        'Respect others. Harassment, fraud, impersonation and sharing private information without consent lead to restrictions or a ban.',
      ],
      [
        '线下见面请选择公共场所，并告诉朋友你的去向。',
        'Meet in public places first, and tell a friend where you are going.',
      ],
      [
        '你可以随时在侧边菜单的“账号安全”中注销账号。',
        'You can delete your account at any time under Security in the side menu.',
      ],
    ],
  },
  privacy: {
    title: ['隐私政策', 'Privacy Policy'],
    clauses: [
      [
        '我们保存你填写的资料、发布的内容和聊天记录，用来提供服务。',
        'We keep your profile, your posts and your messages in order to provide the service.',
      ],
      [
        '位置用于显示附近的人和距离。地图上只显示大致位置，你可以随时隐藏。',
        'Your location is used to show people nearby and their distance. The map only shows an approximate position, and you can hide it at any time.',
      ],
      [
        '密码经过加密传输，只保存无法还原的摘要。',
        'Passwords are sent encrypted, and we only store a hash that can’t be reversed.',
      ],
      [
        '隐私相册只对你允许的人开放，其他人收到的是模糊图片。',
        'Only people you allow can see your private album. Everyone else gets blurred pictures.',
      ],
      [
        '审核人员会查看公开发布的图片和被举报的内容。',
        'Moderators review published pictures and reported content.',
      ],
      [
        '注销后，你的资料和内容不再向任何人显示。',
        'Once you delete your account, your profile and posts are no longer visible to anyone.',
      ],
    ],
  },
  increment: {
    title: ['增值服务条款', 'Value-Added Service Terms'],
    clauses: [
      [
        '会员、火花和Quon线索均为虚拟服务，购买后立即生效。',
        'Membership, Sparks and Quon Pins are digital services and are available immediately after purchase.',
      ],
      [
        '会员到期后自动失效，不会自动扣款。',
        'Membership expires on its own. Nothing is charged automatically.',
      ],
      [
        `每个账号最多拥有 ${MAX_PINS} 个Quon线索。线索永久有效，可以随时移动或关闭。`,
        `Each account can have up to ${MAX_PINS} Quon Pins. They never expire, and you can move them or turn them off at any time.`,
      ],
      [
        '因违规被封禁的账号，剩余服务不予退还。',
        'Unused services on an account banned for violations are not refunded.',
      ],
    ],
  },
  charge: {
    title: ['火花服务协议', 'Spark Purchase Terms'],
    clauses: [
      [
        '火花只能在 Quon 内使用，不能提现或转赠。',
        'Sparks can only be used within Quon. They can’t be cashed out or given away.',
      ],
      ['价格以人民币显示，以支付页面为准。', 'Prices are in yuan. The price on the payment page applies.'],
      [
        '到账有延迟时，请保留支付凭证并联系客服。',
        'If your Sparks are delayed, keep your receipt and contact support.',
      ],
    ],
  },
  post: {
    title: ['内容审核规则', 'Content Policy'],
    clauses: [
      [
        '所有公开的图片和视频都会经过审核，通常几分钟内完成。审核期间只有你自己能看到。',
        'All published pictures and videos are reviewed, usually within minutes. Until then, only you can see them.',
      ],
      [
        '不允许色情、暴力、仇恨、毒品、赌博和广告内容。',
        'No pornography, violence, hate, drugs, gambling or advertising.',
      ],
      ['发布他人的照片前，请先征得同意。', 'Ask for permission before you publish a photo of someone else.'],
      [
        '未通过审核的动态仅自己可见，你可以修改后重新发布。',
        'Posts that aren’t approved are visible only to you. You can edit and post them again.',
      ],
    ],
  },
  call: {
    title: ['极速呼唤说明', 'About Sparkle'],
    clauses: [
      [
        '呼唤期间，所有人都能在消息页顶部的极速呼唤里看到你。',
        'While it runs, everyone can see you under Sparkle at the top of Messages.',
      ],
      [
        `可选 30 分钟、2 小时或 24 小时，分别需要 ${halfHour.price}、${twoHours.price} 和 ${fullDay.price} 个火花。`,
        `Choose 30 minutes, 2 hours or 24 hours for ${halfHour.price}, ${twoHours.price} or ${fullDay.price} Sparks.`,
      ],
      ['结束后你会收到通知，里面有这次的结果。', 'When it ends, you’ll get a notice with the results.'],
    ],
  },
  verify: {
    title: ['人脸认证条款', 'Face Verification Terms'],
    clauses: [
      [
        '认证时拍摄的画面只用于与头像比对，不会公开。',
        'Pictures taken for verification are only compared with your avatar and never published.',
      ],
      [
        '通过后，你的主页会显示认证标志。更换头像后可能需要重新认证。',
        'Your profile then shows a verified badge. If you change your avatar, you may need to verify again.',
      ],
    ],
  },
};
