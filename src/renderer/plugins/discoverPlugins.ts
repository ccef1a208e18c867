// The built-in plugins: the one place outside their folders that names them.
import type { PluginManifest } from '../host/types';
import comment from './comment';
import docPanels from './doc-panels';
import editObjects from './edit-objects';
import editText from './edit-text';
import erase from './erase';
import exampleHello from './example-hello';
import exportPages from './export';
import fillSign from './fill-sign';
import forms from './forms';
import organize from './organize';
import pageTools from './page-tools';
import protect from './protect';
import reduceSize from './reduce-size';
import view from './view';
import word from './word';

const BUILT_IN: PluginManifest[] = [
  comment,
  docPanels,
  editObjects,
  editText,
  erase,
  exampleHello,
  exportPages,
  fillSign,
  forms,
  organize,
  pageTools,
  protect,
  reduceSize,
  view,
  word,
];

/** In the order of activation, which is that of their folders' names. Toolbars and edit providers follow it. */
export function discoverPlugins(): PluginManifest[] {
  return BUILT_IN.toSorted((a, b) => a.id.localeCompare(b.id, 'en'));
}
