import { expect, test } from 'vitest';
import { RECOVERY_INTERVAL_CHOICES, recoveryIntervalChoices, recoveryIntervalLabel } from './recoveryInterval';

test('an unusual interval stands among the usual ones, within the limits', () => {
  const firstLabels = recoveryIntervalChoices(90).slice(0, 5).map(recoveryIntervalLabel);
  expect(firstLabels).toEqual(['15 seconds', '30 seconds', '1 minute', '90 seconds', '2 minutes']);
  expect(recoveryIntervalChoices(1)).toEqual(RECOVERY_INTERVAL_CHOICES);
});
