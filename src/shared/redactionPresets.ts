// The kinds of personal data that can be found without typing them.

export const PRESETS = [
  { id: 'email', label: 'Email addresses', example: 'name@example.com' },
  { id: 'phone', label: 'Phone numbers', example: '+44 20 7946 0958' },
  { id: 'date', label: 'Dates', example: '14/03/2025, 14 March 2025' },
  { id: 'ukNi', label: 'UK National Insurance numbers', example: 'AB 12 34 56 C' },
  { id: 'iban', label: 'IBAN bank account numbers', example: 'GB82 WEST 1234 5698 7654 32' },
  { id: 'card', label: 'Payment card numbers', example: '4111 1111 1111 1111' },
] as const;

export type PresetId = (typeof PRESETS)[number]['id'];
