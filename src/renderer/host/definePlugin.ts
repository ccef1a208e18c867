// Declares a plugin: the default export of its folder's index.
import type { PluginManifest } from './types';

export function definePlugin(manifest: PluginManifest): PluginManifest {
  return manifest;
}
