// Operators that open and close marked content.
import { get } from '../../base/pdfObjects';
import { decodePDFText } from '../../fonts/pdfText';
import { hasType, type Operand } from '../syntax/operands';
import type { MarkedContent, OperatorHandlers, Walker } from '../Walker';

export const markedContentOperators: OperatorHandlers = {
  BMC: (walker, { name }) => open(walker, name),
  BDC(walker, { name, operation, index }) {
    const marked = open(walker, name);
    const bytes = actualTextBytes(walker, operation.operands[1]);
    const actualTextSpan = `p${walker.page.model.pageIndex}/${walker.source.tag}/marked${index}`;
    if (bytes) marked.actual = { actualText: decodePDFText(bytes), actualTextSpan };
  },
  EMC(walker) {
    walker.newScope();
    if (!walker.marked) walker.page.warn(`${walker.source.tag}: unmatched EMC`);
    walker.marked = walker.marked?.outer;
  },
};

function open(walker: Walker, tag: string): MarkedContent {
  const outer = walker.marked;
  walker.newScope();
  walker.marked = { outer, tags: walker.appended(outer?.tags ?? [], tag), actual: outer?.actual };
  return walker.marked;
}

/** The properties stand in the content itself, or under a name in the resources. */
function actualTextBytes(walker: Walker, properties: Operand | undefined): Uint8Array | undefined {
  if (hasType(properties, 'dict')) {
    const text = properties.entries.get('ActualText');
    return hasType(text, 'string') ? text.bytes : undefined;
  }
  if (!hasType(properties, 'name')) return undefined;
  const text = get(walker.resource('Properties', properties.value), 'ActualText');
  if (!text.isString()) return undefined;
  const bytes = text.asByteString();
  walker.page.budget.spend('bytes', bytes.length);
  return bytes;
}
