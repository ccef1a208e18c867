// The computer's fonts: their list, and the faces that each document's engine has been sent.
import type { FontEntry } from '../../../shared/files';
import type { OnDocument } from '../../../shared/operations/core';
import type { PageFont } from '../../../shared/operations/text';
import { chooseFaces, facesOf } from '../../../shared/text/chooseFaces';
import { familyKey, familyOf, type FontName } from '../../../shared/text/fontNames';
import { INDIC } from '../../../shared/text/indic';
import type { Paragraph, TextStyle } from '../../../shared/text/paragraphs';
import { bridge } from '../../bridge';
import type { Engine } from '../../engine-client/types';

const MOST_A_CALL = 24;

/** Its own, else that of the page's font that it names. */
export function familyOfStyle({ family, fontKey }: TextStyle, fonts: PageFont[]): string {
  return familyOf(family ?? fonts.find(font => font.key === fontKey)?.baseName ?? 'Liberation Sans');
}

function requestOf(style: TextStyle, fonts: PageFont[]): FontName {
  return { family: familyOfStyle(style, fonts), bold: style.bold, italic: style.italic };
}

export class SystemFonts {
  private list?: Promise<FontEntry[]>;
  private byFamily = new Map<string, FontEntry[]>();
  /** By document id and handle, the call that takes the face there. */
  private readonly sent = new Map<string, Map<string, Promise<unknown>>>();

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

  /** All that an edit of this text may be set in. */
  async registerNeeded(docId: string, text: string, styles: TextStyle[], fonts: PageFont[]): Promise<void> {
    const requests = styles.map(style => requestOf(style, fonts));
    await this.registerFor(docId, text, requests);
  }

  /** Answers whether some of them are new to the engine. */
  async registerFor(docId: string, text: string, requests: FontName[]): Promise<boolean> {
    await this.fontEntries();
    return this.send(docId, chooseFaces(this.byFamily, text, requests));
  }

  registerMatch({ docId }: OnDocument, paragraph: Paragraph, fonts: PageFont[]): Promise<void> {
    return this.registerNeeded(docId, paragraph.text, [paragraph.dominantStyle], fonts);
  }

  /** Enough to show the paragraph. Its stand-ins, which for Chinese, Japanese or Korean weigh 40 MB, can follow. */
  async registerOwnFamily({ docId }: OnDocument, paragraph: Paragraph, fonts: PageFont[]): Promise<void> {
    if (INDIC.test(paragraph.text)) return this.registerNeeded(docId, paragraph.text, [paragraph.dominantStyle], fonts);
    await this.fontEntries();
    const request = requestOf(paragraph.dominantStyle, fonts);
    await this.send(docId, facesOf(this.byFamily, [request.family], [request]));
  }

  forget(docId: string): void {
    this.sent.delete(docId);
  }

  /** Answers when the engine has them all, also those that another call is still sending. */
  private async send(docId: string, faces: FontEntry[]): Promise<boolean> {
    const sent = this.sent.get(docId) ?? new Map<string, Promise<unknown>>();
    this.sent.set(docId, sent);
    const missing = faces.filter(face => !sent.has(face.handle)).slice(0, MOST_A_CALL);
    if (missing.length > 0) {
      const read = async ({ family, style, handle }: FontEntry) => ({ family, style, bytes: await bridge.fonts.read(handle) });
      const sending = Promise.all(missing.map(read)).then(fonts => this.engine.call('text.registerFonts', { docId, fonts }));
      for (const face of missing) sent.set(face.handle, sending);
      sending.catch(() => missing.forEach(face => sent.delete(face.handle)));
    }
    await Promise.all(faces.map(face => sent.get(face.handle)));
    return missing.length > 0;
  }
}

const shared = new WeakMap<Engine, SystemFonts>();

/** Those of all plugins, so that each face is sent to a document only once. */
export function systemFontsOf(engine: Engine): SystemFonts {
  const fonts = shared.get(engine) ?? new SystemFonts(engine);
  shared.set(engine, fonts);
  return fonts;
}
