// The organize plugin's context, through which the page tools and the thumbnails reach the engine.
import type { PluginContext } from '../../host/types';

let context: PluginContext | null = null;

export function setPageContext(given: PluginContext | null): void {
  context = given;
}

export function pageContext(): PluginContext {
  if (!context) throw new Error('The Organize tools are not ready.');
  return context;
}
