/** Words that are common in scams and rare in other messages. */
const SCAM_WORDS = [
  '刷单',
  '返利',
  '稳赚',
  '高回报',
  '日赚',
  '博彩',
  '下注',
  '炒币',
  '虚拟币',
  '比特币',
  'usdt',
  '投资平台',
  '理财平台',
  '安全账户',
  '解冻金',
  '保证金',
  '礼品卡',
  '裸聊',
  '短信验证码',
  '银行卡号',
  'guaranteed profit',
  'high returns',
  'bitcoin',
  'crypto',
  'gift card',
  'verification code',
  'wire transfer',
];

export function soundsLikeScam(text: string): boolean {
  const lower = text.toLowerCase();
  return SCAM_WORDS.some((word) => lower.includes(word));
}
