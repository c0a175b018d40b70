/** Two people of the seed data to log in as; `npm start` prints them. */
export const demoAccounts = [
  { phone: '13800000001', password: 'quon2024' },
  { phone: '13800000002', password: 'quon2024' },
];
