import { expect, test } from 'vitest';
import { handoverAfter, MiB, stuckLimit } from './limits';

const page = { width: 1000, height: 2000 };

test.each([
  { why: 'a drawing grows with its size', method: 'core.render', args: { scale: 1 }, context: { page }, seconds: 228 },
  { why: 'a tile counts alone', method: 'core.render', args: { scale: 1, dpr: 2, rect: [0, 0, 500, 500] }, seconds: 204 },
  { why: 'dots per inch on letter paper', method: 'export.renderPage', args: { dpi: 144 }, seconds: 226.532 },
  { why: 'a size that is no number', method: 'core.render', args: { scale: NaN }, seconds: 180 },
  { why: 'mild evidence', method: 'core.render', context: { page, evidence: { megapixels: 1, ms: 10_000 } }, seconds: 228 },
  { why: 'a slow page', method: 'core.render', context: { page, evidence: { megapixels: 1, ms: 100_000 } }, seconds: 1600 },
  { why: 'a walk', method: 'pages.findBlank', seconds: 204 },
  { why: 'patience', method: 'core.text', context: { patience: 8 }, seconds: 240 },
  { why: 'a list', method: 'text.paragraphs', seconds: 120 },
  { why: 'an open has no patience', method: 'core.open', context: { bytes: 10.5 * MiB, patience: 8 }, seconds: 101 },
  { why: 'a save', method: 'core.save', context: { bytes: 10.5 * MiB }, seconds: 131 },
  { why: 'anything else', method: 'pages.rotate', seconds: 480 },
])('$why: $seconds s', ({ method, args = {}, context, seconds }) => {
  expect(stuckLimit(method, args, context) / 1000).toBe(seconds);
});

test.each([
  { slowest: 0, scale: 1, wait: 4000 },
  { slowest: 20_000, scale: 1, wait: 30_000 },
  { slowest: 20_000, scale: 2, wait: 40_000 },
])('after a read of $slowest ms at scale $scale, a hand-over waits $wait ms', ({ slowest, scale, wait }) => {
  expect(handoverAfter(slowest, scale)).toBe(wait);
});
