const password = 'quon2024';

/** Two demo users with many chats, for logging in. `npm start` prints them. */
export const demoAccounts = [
  { phone: '13800000001', password },
  { phone: '13800000002', password },
];

/** Accounts for parallel tests. Tests can't share one: a second phone would disconnect the first. */
export const testAccounts = [3, 4, 5, 6, 7, 8].map((digit) => ({ phone: `1380000000${digit}`, password }));
