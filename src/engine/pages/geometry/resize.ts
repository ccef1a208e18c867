// Gives pages another size. Content, patterns, stamps, annotations and destinations move to the middle of the new page together.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import type { PageSize, ResizeRequest } from '../../../shared/operations/pages';
import { copyEntries, ownResourceList } from '../../base/dictionaries';
import { concat, IDENTITY, point, transformRect, type Matrix, type Rect } from '../../base/geometry';
import { elements, entries, get, latin, matrixOf, numbers, pageRefs } from '../../base/pdfObjects';
import { balanceOf, wrappingFor } from '../../content/changing/contentBalance';
import { ContentsEditor, stampIdOf, type StampRole } from '../../content/changing/stampedContents';
import { drawingOfPage, usedNames } from '../../content/drawings';
import { matrixString, numbersString, roundNumber } from '../../content/syntax/numberText';
import { keepStoredBoxes } from '../../paragraphs/storedBoxes';
import { moveDestinations } from '../references/pageReferences';
import { assertPageSize, boxOf, cropBox, pageRotation, setOnlyBox, sizeOf, userUnit } from './pageBoxes';

const POINT_LISTS = ['QuadPoints', 'Vertices', 'L', 'CL'];

/** By the pattern's object number and the matrix: pages that shared a pattern and move alike share its copy. */
type MovedPatterns = Map<string, PDFObject>;

interface Target {
  index: number;
  /** Of the page as shown, in points. */
  size: PageSize;
}

export function resizePages(pdf: PDFDocument, targets: Target[], mode: ResizeRequest['mode']): void {
  for (const { size } of targets) assertPageSize(size);
  const movedPatterns: MovedPatterns = new Map();
  const matrices = new Map<number, Matrix>();
  const editor = new ContentsEditor(pdf);
  for (const { index, size } of targets) {
    const page = pdf.findPage(index);
    const unturned = pageRotation(page) % 180 ? size.toReversed() : size;
    const newSize = unturned.map(side => side / userUnit(page)) as PageSize;
    const crop = cropBox(page);
    const matrix = centring(crop, newSize, mode === 'fit');
    transformPatterns(pdf, page, matrix, movedPatterns);
    wrapContent(editor, page, `${matrixString(matrix)} cm ${numbersString([crop[0], crop[1], ...sizeOf(crop)])} re W n`);
    transformAnnotations(page, matrix);
    keepStoredBoxes(pdf, index, matrix, () => setOnlyBox(page, [0, 0, ...newSize]));
    matrices.set(page.asIndirect(), matrix);
  }
  moveDestinations(pdf, pageRefs(pdf), matrices);
}

/** Rounded as it will be written, so that everything moves by the same. */
function centring(box: Rect, [newWidth, newHeight]: PageSize, fits: boolean): Matrix {
  const [width, height] = sizeOf(box);
  const scale = fits ? Math.max(0.001, roundNumber(Math.min(newWidth / width, newHeight / height))) : 1;
  const x = (newWidth - scale * width) / 2 - scale * box[0];
  const y = (newHeight - scale * height) / 2 - scale * box[1];
  return [scale, 0, 0, scale, roundNumber(x), roundNumber(y)];
}

/** Each stamp is wrapped by itself, since stamps come and go outside the page's own streams. */
function wrapContent(editor: ContentsEditor, page: PDFObject, before: string): void {
  const { behind, own, front } = editor.read(page);
  const { open, close } = wrappingFor(balanceOf(own));
  const [first, last] = [open.replace('q\n', `q\n${before}\n`), `\n${close}`].map(text => editor.stream(text));
  const wrapped = (streams: PDFObject[], role: StampRole) =>
    streams.map(stream => editor.stream(`q\n${before}\n${latin(stream)}\nQ\n`, role, stampIdOf(stream)));
  editor.write(page, { behind: wrapped(behind, 'Behind'), own: [first!, ...own, last!], front: wrapped(front, 'Front') });
}

/** A pattern is laid out in the space of the page, whatever `cm` says. Those inside forms move with their form. */
function transformPatterns(pdf: PDFDocument, page: PDFObject, matrix: Matrix, moved: MovedPatterns): void {
  const patterns = entries(get(page.getInheritable('Resources'), 'Pattern'));
  if (patterns.length === 0) return;
  const used = usedNames(drawingOfPage(page)).Pattern;
  const list = ownResourceList(pdf, page, 'Pattern');
  for (const [name, pattern] of patterns) {
    if (!used.has(name) || !pattern.isDictionary()) continue;
    const key = `${pattern.asIndirect()} ${matrix}`;
    if (!pattern.isIndirect() || !moved.has(key)) moved.set(key, movedCopy(pdf, pattern, matrix));
    list.put(name, moved.get(key));
  }
}

function movedCopy(pdf: PDFDocument, pattern: PDFObject, matrix: Matrix): PDFObject {
  const dictionary = copyEntries(pdf, pattern, key => key !== 'Length');
  dictionary.put('Matrix', concat(matrixOf(pattern.get('Matrix')) ?? IDENTITY, matrix));
  if (!pattern.isStream()) return pdf.addObject(dictionary);
  return destroyAfter(pattern.readRawStream(), data => pdf.addRawStream(data, dictionary));
}

function transformAnnotations(page: PDFObject, matrix: Matrix): void {
  for (const annotation of elements(page.get('Annots')).filter(entry => entry.isDictionary())) {
    const rect = boxOf(annotation.get('Rect'));
    if (rect) annotation.put('Rect', transformRect(rect, matrix).map(roundNumber));
    for (const key of POINT_LISTS) {
      if (annotation.get(key).isArray()) annotation.put(key, transformPoints(annotation.get(key), matrix));
    }
    const strokes = annotation.get('InkList');
    if (strokes.isArray())
      annotation.put(
        'InkList',
        elements(strokes).map(stroke => transformPoints(stroke, matrix)),
      );
  }
}

function transformPoints(list: PDFObject, matrix: Matrix): number[] {
  const values = numbers(list);
  const mapped: number[] = [];
  for (let at = 0; at + 1 < values.length; at += 2) mapped.push(...point([values[at]!, values[at + 1]!], matrix));
  return mapped.map(roundNumber);
}
