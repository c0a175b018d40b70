const password = 'quon2024';

/** Two people of the seed data to log in as, with many chats; `npm start` prints them. */
export const demoAccounts = [
  { phone: '13800000001', password },
  { phone: '13800000002', password },
];

/** More of them, for tests that run side by side: a second phone would drive out the first. */
export const testAccounts = [3, 4, 5, 6, 7, 8].map((digit) => ({ phone: `1380000000${digit}`, password }));
