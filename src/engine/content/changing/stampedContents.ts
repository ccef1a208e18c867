// The order of a page's content streams: the stamps behind, the page's own, the stamps in front.
import type { PDFDocument, PDFObject } from 'mupdf';
import { latinBytes } from '../../base/latinText';
import { get, latin, nameOf, textOf } from '../../base/pdfObjects';
import { contentRefs } from '../contentStreams';
import { enclose } from './enclose';
import { STAMP_KEY, STAMP_ROLE_KEY } from './ownMarks';

export type StampRole = 'Behind' | 'Front';

/** Stamps stand oldest first. */
export interface StampedContents {
  behind: PDFObject[];
  own: PDFObject[];
  front: PDFObject[];
}

export const stampIdOf = (stream: PDFObject) => textOf(get(stream, STAMP_KEY));

const roleOf = (stream: PDFObject) => nameOf(get(stream, STAMP_ROLE_KEY));

/** Serves one change. Its pages share the streams that say the same: each new object slows the rest of an undo step. */
export class ContentsEditor {
  private readonly streams = new Map<string, PDFObject>();

  constructor(private readonly pdf: PDFDocument) {}

  /**
   * Without the two streams that guard the page's own, which are written anew each time. But content that was added behind
   * them counts on the state that they leave, so then they become part of the page's own.
   */
  read(page: PDFObject): StampedContents {
    const streams = contentRefs(page);
    const roles = streams.map(roleOf);
    const areGuardsNeeded = roles.includes('Close') && roles.indexOf('Close') < roles.lastIndexOf('');
    const contents: StampedContents = { behind: [], own: [], front: [] };
    streams.forEach((stream, position) => {
      const role = roles[position];
      if (role === '') contents.own.push(stream);
      else if (role === 'Behind') contents.behind.push(stream);
      else if (role !== 'Guard' && role !== 'Close') contents.front.push(stream);
      else if (areGuardsNeeded) contents.own.push(this.stream(latin(stream)));
    });
    return contents;
  }

  /** Without a role, the stream counts among the page's own. `content` has one character per byte. */
  stream(content: string, role?: StampRole | 'Guard' | 'Close', stampId?: string): PDFObject {
    const { pdf, streams } = this;
    const key = JSON.stringify([content, role, stampId]);
    if (!streams.has(key)) {
      const marks = { ...(role && { [STAMP_ROLE_KEY]: role }), ...(stampId && { [STAMP_KEY]: pdf.newString(stampId) }) };
      streams.set(key, pdf.addStream(latinBytes(content), marks));
    }
    return streams.get(key)!;
  }

  write(page: PDFObject, { behind, own, front }: StampedContents): void {
    const streams = [...behind, ...(front.length > 0 ? this.guarded(page, own) : own), ...front];
    if (streams.length === 0) page.delete('Contents');
    else page.put('Contents', streams.length === 1 ? streams[0] : streams);
  }

  /** What follows is drawn in the page's first state, whatever state these streams leave behind. */
  private guarded(page: PDFObject, own: PDFObject[]): PDFObject[] {
    const { open, streams, close } = enclose(this.pdf, page, own);
    return [this.stream(open, 'Guard'), ...streams, this.stream(close, 'Close')];
  }
}
