// Tells what stands behind an entry's name in letters of another size, such as the weight and the price of a dish.
import type { TextRun } from '../content/model';
import type { Cluster } from './lineText';

/** Of the name's text size. */
const OTHER_SIZE = 0.1;

/** Empty when nothing of that kind does. Raised signs lead to a footnote. */
export function amountsBehind(
  clusters: readonly Cluster[],
  { userSize }: TextRun,
  rises: Readonly<Record<string, number>> = {},
): Cluster[] {
  const isOfName = ({ text, run }: Cluster) => text.trim() !== '' && Math.abs(run.userSize - userSize) <= OTHER_SIZE * userSize;
  const behind = clusters.slice(clusters.findLastIndex(isOfName) + 1);
  const isAmount = behind.some(({ text }) => /\p{N}/u.test(text)) && behind.every(({ run }) => rises[run.id] === undefined);
  return isAmount && behind.length < clusters.length ? behind : [];
}
