// The built-in plugins: the one place outside their folders that names them.
import type { PluginManifest } from '../host/types';
import docPanels from './doc-panels';
import exampleHello from './example-hello';
import organize from './organize';
import view from './view';

const BUILT_IN: PluginManifest[] = [docPanels, exampleHello, organize, view];

/** In the order of activation, which is that of their folders' names. Toolbars and edit providers follow it. */
export function discoverPlugins(): PluginManifest[] {
  return BUILT_IN.toSorted((a, b) => a.id.localeCompare(b.id, 'en'));
}
