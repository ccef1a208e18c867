// Takes entries out of the properties of marked content, such as the text that its letters are to read as.
import { copyEntries, deleteEntries } from '../base/dictionaries';
import { get } from '../base/pdfObjects';
import { getPageDetails, type ContentSource } from '../content/pageDetails';
import { hasType, name, serializeName, serializeValue } from '../content/syntax/operands';
import type { Section } from './dropDescriptions';
import type { TextSpan } from './markedContent';
import type { EditSession } from './session/EditSession';

/** The marked content keeps its tag and its other properties. */
export function dropProperties(session: EditSession, { source, open }: TextSpan | Section, keys: readonly string[]): void {
  const [tag, properties] = source.parsed.operations[open]!.operands;
  const isKept = (key: string) => !keys.includes(key);
  let opening = 'BMC';
  if (hasType(properties, 'dict')) {
    const entries = new Map([...properties.entries].filter(([key]) => isKept(key)));
    if (entries.size > 0) opening = `${serializeValue({ type: 'dict', entries })} BDC`;
  } else {
    const kept = copyEntries(session.doc, get(get(source.resources, 'Properties'), name(properties)), isKept);
    opening = `${serializeName(session.resource(source).add('PellixSpan', kept))} BDC`;
  }
  session.replaceOperation(source, open, `\n${serializeName(name(tag))} ${opening}\n`);
}

/** The fonts of emptied boxes, and named properties with the old words, where nothing else on the page names them. */
export function dropUnusedNames(session: EditSession, spans: (TextSpan | Section)[]): void {
  const { sources } = getPageDetails(session.model);
  const kinds = [
    { group: 'Font', operator: 'Tf', place: 0 },
    { group: 'Properties', operator: 'BDC', place: 1 },
  ];
  for (const { group, operator, place } of kinds) {
    const namesIn = ({ parsed }: ContentSource, replaced: boolean) =>
      parsed.operations
        .filter(operation => operation.operator === operator && Boolean(operation.replacement) === replaced)
        .map(({ operands }) => name(operands[place]));
    const stillUsed = new Set(sources.flatMap(source => namesIn(source, false)));
    for (const source of new Set(spans.map(span => span.source))) {
      const unused = new Set(namesIn(source, true).filter(resName => resName && !stillUsed.has(resName)));
      if (unused.size > 0) deleteEntries(session.resource(source).list(group), key => unused.has(key));
    }
  }
}
