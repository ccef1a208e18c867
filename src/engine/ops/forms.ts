// Operations on form fields.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { PageInfo } from '../../shared/documents';
import type { FormWidget } from '../../shared/operations/forms';
import { lettersOutsideFieldFonts } from '../../shared/standardLetters';
import { BoxFonts } from '../annots/drawing/BoxFonts';
import { catalogOf, get } from '../base/pdfObjects';
import type { HandlerOf, OperationTable } from '../document/operations';
import {
  calculatedFields,
  calculationInputs,
  countCalculations,
  documentHasScripts,
  runCalculations,
} from '../forms/calculations';
import { redrawForSight } from '../forms/drawing/drawForSight';
import { shownText, sightOf } from '../forms/drawing/drawWidget';
import { isDrawnByAnother, leavesDrawingToReaders, takeOverDrawing } from '../forms/drawing/takeOverDrawing';
import { fieldsOf, textsIn, type Field, type Widget } from '../forms/fieldTree';
import { isResettable, resetField, setFieldValue } from '../forms/fillFields';
import { flattenForm } from '../forms/flattenForm';
import { listShownFields } from '../forms/listShownFields';
import { listWidgets } from '../forms/listWidgets';

function pageIdsOf(fields: Field[], pages: PageInfo[]): number[] {
  return [...new Set(fields.flatMap(field => field.widgets.map(widget => pages[widget.pageIndex]!.id)))];
}

const areCutOff = (fields: Field[], fonts: BoxFonts) =>
  fields.some(({ widgets }) => widgets.some(widget => !sightOf(widget, fonts).isWhole));

const list: HandlerOf<'forms.list'> = async (context, { docId }) => {
  const { pdf, revision } = context.get(docId);
  const { supported, unsupported } = countCalculations(pdf);
  return {
    revision,
    widgets: await withLackingLetters(pdf, listWidgets(pdf, context.pages(docId))),
    hasScripts: documentHasScripts(pdf),
    isPlaceholder: get(catalogOf(pdf), 'NeedsRendering').toString() === 'true',
    supportedCalculations: supported,
    unsupportedCalculations: unsupported,
    calculationInputs: calculationInputs(pdf),
  };
};

async function withLackingLetters(pdf: PDFDocument, widgets: FormWidget[]): Promise<FormWidget[]> {
  const texts = widgets.map(widget => {
    const letters = widget.type === 'listbox' ? '' : lettersOutsideFieldFonts(shownText(widget));
    return letters && isDrawnByAnother(pdf.newIndirect(widget.id)) ? '' : letters;
  });
  if (!texts.some(Boolean)) return widgets;
  return destroyAfter(await BoxFonts.prepare(texts), fonts =>
    widgets.map((widget, index) => ({ ...widget, lacking: fonts.lackingLetter(texts[index]!) })),
  );
}

const setValue: HandlerOf<'forms.setValue'> = async (context, request) => {
  const { docId, pageId, id } = request;
  const { pdf } = context.get(docId);
  const index = context.pageIndex(docId, pageId);
  const pages = context.pages(docId);
  const fields = fieldsOf(pdf);
  const isMeant = ({ dictionary, pageIndex }: Widget) => pageIndex === index && dictionary.asIndirect() === id;
  const field = fields.find(candidate => candidate.widgets.some(isMeant));
  if (!field) throw new Error('This form field is no longer on the page.');

  const totals = request.calculate ? calculatedFields(pdf, pages, fields) : [];
  const redrawn = leavesDrawingToReaders(pdf) ? fields : [field];
  const entered = [String(request.value ?? '')];
  return destroyAfter(await BoxFonts.prepare([...entered, ...textsIn(redrawn)]), fonts => {
    let written: Field[] = [];
    let isCutOff = false;
    // All of them: a value with letters that no font of ours has may leave the drawing of every field to readers.
    const result = context.mutateOverlays(docId, 'Fill form field', pageIdsOf(fields, pages), () => {
      listShownFields(pdf, fields);
      setFieldValue(pdf, fonts, field, field.widgets.find(isMeant)!.dictionary, request);
      written = runCalculations(pdf, fonts, totals, fields);
      takeOverDrawing(pdf, fonts, [field, ...written], fields);
      isCutOff = areCutOff([field, ...written], fonts);
    });
    return { ...result, changedPages: pageIdsOf([...redrawn, ...written], pages), isCutOff };
  });
};

const reset: HandlerOf<'forms.reset'> = async (context, { docId }) => {
  const all = fieldsOf(context.get(docId).pdf);
  const fields = all.filter(isResettable);
  const changed = fields.length ? pageIdsOf(all, context.pages(docId)) : 'all';
  return destroyAfter(await BoxFonts.prepare(textsIn(fields)), fonts =>
    context.mutateOverlays(docId, 'Reset form', changed, pdf => {
      for (const field of fields) resetField(pdf, fonts, field);
    }),
  );
};

const flatten: HandlerOf<'forms.flatten'> = async (context, { docId }) =>
  destroyAfter(await BoxFonts.prepare(textsIn(fieldsOf(context.get(docId).pdf))), fonts =>
    context.mutate(docId, 'Flatten form', 'all', pdf => flattenForm(pdf, fonts)),
  );

const redraw: HandlerOf<'forms.redraw'> = async (context, { docId }) =>
  (await redrawForSight(context.get(docId).pdf)) ? context.travelled(docId) : context.result(docId, []);

const calculate: HandlerOf<'forms.calculate'> = async (context, { docId }) =>
  destroyAfter(await BoxFonts.prepare([]), fonts => {
    let written: Field[] = [];
    let isCutOff = false;
    const result = context.mutateOverlays(docId, 'Calculate form fields', 'all', pdf => {
      const fields = fieldsOf(pdf);
      written = runCalculations(pdf, fonts, calculatedFields(pdf, context.pages(docId), fields), fields);
      isCutOff = areCutOff(written, fonts);
    });
    return { ...result, updated: written.length, isCutOff };
  });

export const namespace = 'forms';
export const ops: OperationTable<typeof namespace> = {
  'forms.list': list,
  'forms.setValue': setValue,
  'forms.reset': reset,
  'forms.flatten': flatten,
  'forms.redraw': redraw,
  'forms.calculate': calculate,
};
