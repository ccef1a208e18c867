// Arguments and results of the operations on form fields.
import type { OpResult } from '../documents';
import type { QuarterTurn, Rect } from '../pageSpaces';
import type { RGB } from './annots';
import type { OnDocument, OnPage } from './core';

export type FormWidgetType = 'text' | 'checkbox' | 'radio' | 'combobox' | 'listbox' | 'button' | 'signature';

export interface FormOption {
  label: string;
  value: string;
}

/** One place on a page where a field shows. A field is all widgets of one `name`. */
export interface FormWidget {
  /** The number of the widget's object. */
  id: number;
  pageId: number;
  pageIndex: number;
  /** Its place in the tab order of the whole document. */
  tabIndex: number;
  name: string;
  label: string;
  type: FormWidgetType;
  rect: Rect<'shown'>;
  /** Of its text on the page as that is shown, clockwise. */
  turn: QuarterTurn;
  value: string;
  /** What is chosen in a combo or list box. */
  values: string[];
  /** 0 for no limit. */
  maxLen: number;
  multiline: boolean;
  password: boolean;
  comb: boolean;
  editable: boolean;
  multiSelect: boolean;
  readOnly: boolean;
  required: boolean;
  noToggleToOff: boolean;
  /** 0 leaves the size to the reader. */
  fontSize: number;
  textColor: RGB;
  /** Left, centre, right. */
  align: 0 | 1 | 2;
  hidden: boolean;
  /** The first letter of a text that the field keeps, and that no font at hand can draw. */
  lacking?: string;
  hasCalculation: boolean;
  /** These three are for check boxes and radio buttons. */
  onState?: string;
  exportValue?: string;
  checked?: boolean;
  /** For combo and list boxes. */
  options?: FormOption[];
  /** For signature fields. */
  signed?: boolean;
}

export interface FormsListResult {
  revision: number;
  /** In tab order. */
  widgets: FormWidget[];
  hasScripts: boolean;
  /** The form's pages are made by a program in the file (XFA). The one that is seen only asks people to wait for them. */
  isPlaceholder: boolean;
  supportedCalculations: number;
  unsupportedCalculations: number;
  /** The names of the fields, or groups of fields, that the supported ones read. */
  calculationInputs: string[];
}

export interface SetFieldValueRequest extends OnPage {
  id: number;
  value?: string;
  checked?: boolean;
  values?: string[];
  /** Runs the form's simple calculations afterwards. */
  calculate?: boolean;
}

export interface FormsOperations {
  'forms.list'(args: OnDocument): FormsListResult;
  /** `isCutOff`: the page can't show all of the text that was written, or of a total that followed. */
  'forms.setValue'(args: SetFieldValueRequest): OpResult & { isCutOff: boolean };
  'forms.reset'(args: OnDocument): OpResult;
  'forms.flatten'(args: OnDocument): OpResult;
  /** For what is seen but never saved, once the computer's fonts have come. */
  'forms.redraw'(args: OnDocument): OpResult;
  /** `isCutOff`: the page can't show all of a total that was written. */
  'forms.calculate'(args: OnDocument): OpResult & { updated: number; isCutOff: boolean };
}
