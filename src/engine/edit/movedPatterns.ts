// Takes gradients and patterns along with what they paint: by themselves they lie still on the page, and a shape moves across them.
import { copyEntries } from '../base/dictionaries';
import { concat, IDENTITY, invert, type Matrix } from '../base/geometry';
import { latinBytes } from '../base/latinText';
import { isPresent, matrixOf, get, streamBytes } from '../base/pdfObjects';
import { lookUp, type ObjectDetail } from '../content/pageDetails';
import { hasType, name, serializeName, serializeValue } from '../content/syntax/operands';
import { parseContent } from '../content/syntax/parseContent';
import type { EditSession } from './session/EditSession';
import { newStream } from './session/writeStreams';

/** Sets the patterns that paint the object anew, moved by the matrix. Nothing for an object in plain colours. */
export function movedPatterns(session: EditSession, { source, object, before }: ObjectDetail, matrix: Matrix): string {
  const isPicture = object.kind === 'inline-image' || (object.kind === 'image' && !object.isMask);
  if (isPicture || object.kind === 'shading') return '';
  const commands = object.kind === 'path' && !object.paint.stroke ? [] : [before.strokeCommand];
  if (object.kind !== 'path' || object.paint.fill) commands.push(before.fillCommand);
  return commands.map(command => withMovedPattern(session, source, command, matrix)).join('');
}

function withMovedPattern(session: EditSession, source: ObjectDetail['source'], command: string, matrix: Matrix): string {
  if (!/scn$/i.test(command)) return '';
  const [space, colour] = parseContent(latinBytes(command)).operations;
  const last = colour?.operands.at(-1);
  const pattern = lookUp(source, 'Pattern', name(last));
  if (!space || !colour || !hasType(last, 'name') || !isPresent(pattern)) return '';

  // Its own matrix leads to the space in which the page, or the form, begins.
  const inSource = concat(concat(source.initialCTM, matrix), invert(source.initialCTM));
  const { doc } = session;
  const copy = pattern.isStream() ? newStream(doc, streamBytes(pattern), pattern) : doc.addObject(copyEntries(doc, pattern));
  copy.put('Matrix', concat(matrixOf(get(pattern, 'Matrix')) ?? IDENTITY, inSource));
  const tint = colour.operands.slice(0, -1).map(value => `${serializeValue(value)} `);
  const newName = serializeName(session.resource(source).add('PellixPattern', copy));
  return `${serializeName(name(space.operands[0]))} ${space.operator}\n${tint.join('')}${newName} ${colour.operator}\n`;
}
