// A PDF file on the disk, and the questions that readers other than MuPDF answer about it.
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { PageInfo } from '../../../src/shared/documents';
import type { Rect } from '../../../src/shared/pageSpaces';
import { factsOf, type DocumentFacts } from '../../support/documentFacts';
import { holdsText } from '../../support/holdsText';
import { textOfPieces, textPieces, withSecondReader, type PDFDocumentProxy, type TextPiece } from '../../support/secondReader';
import { launch } from './launch';
import { pictureOfPpm, type Picture } from './Picture';

/** `box` is in points of the page as shown. */
export interface Word {
  text: string;
  box: Rect<'shown'>;
}

const TIME_LIMIT_MS = 60_000;
/** It shares this thread with the checks of other files. */
const PDF_JS_TIME_LIMIT_MS = 240_000;
const LONGEST_SIDE = 900;
const PAGES_A_RUN = 32;
/** qpdf's exit codes, the best first: sound, warnings, errors. */
const QPDF_GRADES = [0, 3, 2];
const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

/** A failure is told by `code`, since these programs often complain and still answer. Not a number: it ran out of time. */
export async function runReader(
  program: string,
  args: string[],
  timeLimit = TIME_LIMIT_MS,
): Promise<{ code: number; output: Buffer; complaints: string }> {
  const { code, ...said } = await launch(program, args, timeLimit);
  if (code === 'ENOENT') throw new Error(`This check needs the program ${program}.`);
  return { code: Number(code ?? NaN), ...said };
}

const SILENCE = Symbol('silence');

function inTime<T>(answer: Promise<T>): Promise<T | typeof SILENCE> {
  let timer: NodeJS.Timeout | undefined;
  const silence = new Promise<typeof SILENCE>(resolve => (timer = setTimeout(resolve, PDF_JS_TIME_LIMIT_MS, SILENCE)));
  return Promise.race([answer, silence]).finally(() => clearTimeout(timer));
}

export class JudgedFile {
  private readonly answers = new Map<string, Promise<unknown>>();

  /** `pages` gives the sizes in points, which poppler tells without the page's own unit. */
  constructor(
    readonly path: string,
    readonly pages: Pick<PageInfo, 'width' | 'height'>[],
    private readonly password = '',
  ) {}

  bytes(): Promise<Buffer> {
    return readFile(this.path);
  }

  /** A hash of each attached file by its key, as qpdf unpacks it. */
  async attachments(): Promise<Record<string, string>> {
    const qpdf = async (...options: string[]) =>
      (await runReader('qpdf', [`--password=${this.password}`, ...options, this.path])).output;
    const hashes: Record<string, string> = {};
    // By its number: a key may hold bytes that no argument can.
    for (const [, key, stream] of (await qpdf('--list-attachments')).toString().matchAll(/^(.*) -> (\d+,\d+)$/gm)) {
      const unpacked = await qpdf(`--show-object=${stream}`, '--filtered-stream-data');
      hashes[key!] = createHash('sha256').update(unpacked).digest('hex');
    }
    return hashes;
  }

  /** The page as poppler draws it, `longestSide` pixels long. `options` are those of pdftoppm. */
  async picture(pageIndex: number, longestSide = LONGEST_SIDE, options: string[] = []): Promise<Picture> {
    return (await this.pictures(pageIndex, 1, longestSide, options))[0]!;
  }

  /** The page and, where there is one, the next, for one run of poppler. */
  async pictureAndNext(pageIndex: number): Promise<[page: Picture, next?: Picture]> {
    const [page, next] = await this.pictures(pageIndex, 2, LONGEST_SIDE);
    return [page!, next];
  }

  /** As `picture`, for one who will ask for all pages: poppler takes longer to start than to draw one. */
  async pictureOfMany(pageIndex: number, longestSide: number, options: string[] = []): Promise<Picture> {
    if (this.pages.length === 1) return this.picture(pageIndex, longestSide, options);
    const first = pageIndex - (pageIndex % PAGES_A_RUN);
    const run = await this.pictures(first, PAGES_A_RUN, longestSide, options).catch(() => []);
    return run[pageIndex - first] ?? this.picture(pageIndex, longestSide, options);
  }

  /** The page's words as poppler reads them. */
  words(pageIndex: number): Promise<Word[]> {
    return this.once(`words ${pageIndex}`, async () => {
      const html = (await this.poppler('pdftotext', pageIndex, ['-bbox', this.path, '-'])).output.toString();
      const [, width, height] = /<page width="(.+?)" height="(.+?)"/.exec(html) ?? [];
      const unit = this.longestSide(pageIndex) / Math.max(Number(width), Number(height));
      const found = html.matchAll(/<word xMin="(.+?)" yMin="(.+?)" xMax="(.+?)" yMax="(.+?)">(.*?)<\/word>/g);
      return [...found].map(match => ({
        text: match[5]!.replace(/&(\w+);/g, (entity, name: string) => ENTITIES[name] ?? entity),
        box: match.slice(1, 5).map(value => Number(value) * unit) as Rect<'shown'>,
      }));
    });
  }

  /** The names of the page's fonts, as poppler lists them. */
  async fontNames(pageIndex: number): Promise<Set<string>> {
    return new Set((await this.fontList(pageIndex)).match(/^\S+/gm));
  }

  /** Each reader draws a font that the file doesn't hold with one of its own, whose letters have other heights. */
  async lacksFonts(pageIndex: number): Promise<boolean> {
    return / no +(yes|no) +(yes|no) +\d+ +\d+$/m.test(await this.fontList(pageIndex));
  }

  /** Any question to pdf.js. On a damaged file it now and then never answers, and is asked once more. */
  async ask<T>(question: (document: PDFDocumentProxy) => T | Promise<T>): Promise<T> {
    const bytes = await this.bytes();
    for (let asked = 0; asked < 2; asked++) {
      const answer = await inTime(withSecondReader(bytes, question, this.password));
      if (answer !== SILENCE) return answer;
    }
    throw new Error('pdf.js does not answer.');
  }

  /** The pages, labels, bookmarks and layers as pdf.js reads them. */
  facts(): Promise<DocumentFacts> {
    return this.once('facts', () => this.ask(factsOf));
  }

  /** The page's text as pdf.js reads it, with its places. */
  pieces(pageIndex: number): Promise<TextPiece[]> {
    return this.once(`pieces ${pageIndex}`, () => this.ask(document => textPieces(document, pageIndex)));
  }

  async text(pageIndex: number): Promise<string> {
    return textOfPieces(await this.pieces(pageIndex));
  }

  /** The text of every page, and of what lies beyond its edges and clips: pdf.js reads that too. */
  texts(): Promise<string[]> {
    return this.once('texts', () =>
      this.ask(async document => {
        const texts: string[] = [];
        for (const index of this.pages.keys()) texts.push(textOfPieces(await textPieces(document, index)));
        return texts;
      }),
    );
  }

  /** The whole file with its streams unpacked by qpdf, unused objects too. Pictures with a loss stay packed. */
  unpacked(): Promise<Buffer> {
    const options = ['--qdf', '--decrypt', '--object-streams=disable', '--preserve-unreferenced', '--normalize-content=n'];
    return this.once('unpacked', async () => (await this.qpdf(...options, '--decode-level=specialized', this.path, '-')).output);
  }

  /** Whether any object or stream holds the text: plain, in UTF-16, in hexadecimal digits, or cut into pieces of a `TJ`. */
  async holds(text: string): Promise<boolean> {
    return holdsText((await this.unpacked()).toString('latin1'), text);
  }

  /** Fails with qpdf's first complaint if this file fares worse there than `earlier`. */
  async assertNoWorseThan(earlier: JudgedFile): Promise<void> {
    const { grade, complaint } = await this.check();
    if (grade > 0 && grade > (await earlier.check()).grade) throw new Error(`The saved file fares worse in qpdf: ${complaint}`);
  }

  /** Up to `count` pages. Fails unless poppler draws them all. */
  private pictures(first: number, count: number, longestSide: number, options: string[] = []): Promise<Picture[]> {
    const last = Math.min(first + count, this.pages.length) - 1;
    return this.once(`pictures ${first} ${last} ${longestSide} ${options}`, async () => {
      let { output } = await this.poppler('pdftoppm', first, ['-scale-to', String(longestSide), ...options, this.path], last);
      const pictures: Picture[] = [];
      for (let index = first; index <= last; index++) {
        const picture = pictureOfPpm(output, this.longestSide(index));
        output = output.subarray(picture.rgb.byteOffset - output.byteOffset + picture.rgb.length);
        pictures.push(picture);
      }
      return pictures;
    });
  }

  private fontList(pageIndex: number): Promise<string> {
    return this.once(`fonts ${pageIndex}`, async () => {
      const page = String(pageIndex + 1);
      return (await runReader('pdffonts', ['-f', page, '-l', page, '-upw', this.password, this.path])).output.toString();
    });
  }

  private check(): Promise<{ grade: number; complaint: string }> {
    return this.once('check', async () => {
      const { code, complaints } = await this.qpdf('--check', this.path);
      const grade = QPDF_GRADES.indexOf(code);
      return { grade: grade < 0 ? QPDF_GRADES.length : grade, complaint: complaints.split('\n')[0]!.replace(this.path, '') };
    });
  }

  private qpdf(...args: string[]) {
    return runReader('qpdf', [`--password=${this.password}`, ...args]);
  }

  private poppler(program: string, pageIndex: number, args: string[], lastIndex = pageIndex) {
    const passwords = this.password ? ['-upw', this.password, '-opw', this.password] : [];
    return runReader(program, ['-cropbox', '-f', String(pageIndex + 1), '-l', String(lastIndex + 1), ...passwords, ...args]);
  }

  private longestSide(pageIndex: number): number {
    const { width, height } = this.pages[pageIndex]!;
    return Math.max(width, height);
  }

  private once<T>(question: string, answer: () => Promise<T>): Promise<T> {
    if (!this.answers.has(question)) this.answers.set(question, answer());
    return this.answers.get(question) as Promise<T>;
  }
}
