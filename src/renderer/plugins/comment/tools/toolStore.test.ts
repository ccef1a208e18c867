import { expect, test } from 'vitest';
import { DEFAULT_STYLES, parseStyles } from './toolStore';

test('a stored style is taken field by field, and nonsense keeps the default', () => {
  const stored = { ink: { width: 4, color: 'red', opacity: 7 }, callout: { fill: null, fontSize: 0 }, rect: null, other: {} };
  expect(parseStyles(JSON.stringify(stored))).toEqual({
    ...DEFAULT_STYLES,
    ink: { ...DEFAULT_STYLES.ink, width: 4 },
    callout: { ...DEFAULT_STYLES.callout, fill: null },
  });
  expect(parseStyles('null')).toEqual(DEFAULT_STYLES);
});
