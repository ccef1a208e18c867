// The computer's fonts: their list, and the faces that each document's engine has been sent.
import type { FontEntry } from '../../../../shared/files';
import type { OnDocument } from '../../../../shared/operations/core';
import type { PageFont } from '../../../../shared/operations/text';
import { familyKey, familyOf } from '../../../../shared/text/fontNames';
import type { Paragraph, TextStyle } from '../../../../shared/text/paragraphs';
import { bridge } from '../../../bridge';
import type { Engine } from '../../../engine-client/types';
import { chooseFaces } from './chooseFaces';

const MOST_A_CALL = 24;

/** Its own, else that of the page's font that it names. */
export function familyOfStyle({ family, fontKey }: TextStyle, fonts: PageFont[]): string {
  return familyOf(family ?? fonts.find(font => font.key === fontKey)?.baseName ?? 'Liberation Sans');
}

export class SystemFonts {
  private list?: Promise<FontEntry[]>;
  private byFamily = new Map<string, FontEntry[]>();
  /** By document id, the handles. */
  private readonly sent = new Map<string, Set<string>>();

  constructor(private readonly engine: Engine) {}

  /** Asked once; after a failure, again. */
  fontEntries(): Promise<FontEntry[]> {
    return (this.list ??= bridge.fonts.list().then(
      entries => {
        this.byFamily = Map.groupBy(entries, entry => familyKey(entry.family));
        return entries;
      },
      error => {
        this.list = undefined;
        throw error;
      },
    ));
  }

  /** As the system spells it, where it has it. */
  spelling(family: string): string {
    return this.byFamily.get(familyKey(family))?.[0]?.family ?? family;
  }

  async registerNeeded(docId: string, text: string, styles: TextStyle[], fonts: PageFont[]): Promise<void> {
    await this.fontEntries();
    const sent = this.sent.get(docId) ?? new Set();
    this.sent.set(docId, sent);
    const requests = styles.map(style => ({ family: familyOfStyle(style, fonts), bold: style.bold, italic: style.italic }));
    const faces = chooseFaces(this.byFamily, text, requests)
      .filter(face => !sent.has(face.handle))
      .slice(0, MOST_A_CALL);
    if (faces.length === 0) return;
    const read = async ({ family, style, handle }: FontEntry) => ({ family, style, bytes: await bridge.fonts.read(handle) });
    await this.engine.call('text.registerFonts', { docId, fonts: await Promise.all(faces.map(read)) });
    for (const face of faces) sent.add(face.handle);
  }

  registerMatch({ docId }: OnDocument, paragraph: Paragraph, fonts: PageFont[]): Promise<void> {
    return this.registerNeeded(docId, paragraph.text, [paragraph.dominantStyle], fonts);
  }

  forget(docId: string): void {
    this.sent.delete(docId);
  }
}
