// Pages with paragraphs, and a page that is edited through the engine's text operations. The PDF library must have been started.
import { save } from '../../src/mupdf/save';
import type { TextEditRequest, TextSpan } from '../../src/shared/operations/text';
import type { Paragraph } from '../../src/shared/text/paragraphs';
import { documentOf, type ContentSketch } from './contentFixture';
import type { EngineCaller } from './engineCaller';

export const textPage = (content: string, sketch?: ContentSketch) => save(documentOf(content, sketch));

/** Lines of Helvetica at size 10, the first of them `down` points below the top of the page. */
export function linesAt(x: number, down: number, ...lines: string[]): string {
  return `BT /F1 10 Tf 12 TL ${x} ${800 - down} Td ${lines.map(line => `[(${line})] TJ T*`).join(' ')} ET\n`;
}

export const letter = () =>
  textPage(
    linesAt(50, 100, 'Signed on 12 March 2023 in Bern,', 'by both of the parties', 'named below.') + linesAt(50, 200, 'Yours'),
  );

type Settings = Omit<TextEditRequest, 'docId' | 'pageId' | 'expectedRevision' | 'spans'>;

export class TextPage {
  constructor(
    readonly engine: Pick<EngineCaller, 'call'>,
    readonly page: { docId: string; pageId: number },
  ) {}

  async paragraphs(): Promise<Paragraph[]> {
    return (await this.engine.call('text.paragraphs', this.page)).paragraphs;
  }

  async request(text: string | TextSpan[], settings: Settings): Promise<TextEditRequest> {
    const { revision } = await this.engine.call('core.history', { docId: this.page.docId });
    return { ...this.page, expectedRevision: revision, spans: typeof text === 'string' ? [{ text }] : text, ...settings };
  }

  async commit(text: string | TextSpan[], settings: Settings) {
    return this.engine.call('text.commit', await this.request(text, settings));
  }

  /** Of the first paragraph. */
  async retype(text: string | TextSpan[], settings: Settings = {}) {
    return this.commit(text, { paragraphId: (await this.paragraphs())[0]!.id, ...settings });
  }
}
