const password = 'quon2024';

/** Two demo users with many chats, for logging in. `npm start` prints them. */
export const demoAccounts = [
  { phone: '13800000001', password },
  { phone: '13800000002', password },
];

/** Each parallel test needs its own account, because a second phone would disconnect the first one. */
export const testAccounts = [3, 4, 5, 6, 7, 8].map((digit) => ({ phone: `1380000000${digit}`, password }));
