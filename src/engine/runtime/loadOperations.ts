// The one table of all operations.
import type { OperationHandler } from '../document/operations';
import * as annots from '../ops/annots';
import * as attachments from '../ops/attachments';
import * as content from '../ops/content';
import * as core from '../ops/core';
import * as erase from '../ops/erase';
import * as example from '../ops/example';
import * as exports from '../ops/export';
import * as forms from '../ops/forms';
import * as layers from '../ops/layers';
import * as metadata from '../ops/metadata';
import * as objects from '../ops/objects';
import * as optimize from '../ops/optimize';
import * as outline from '../ops/outline';
import * as pages from '../ops/pages';
import * as redact from '../ops/redact';
import * as security from '../ops/security';
import * as text from '../ops/text';
import * as word from '../ops/word';

const MODULES: { ops: object }[] = [
  annots,
  attachments,
  content,
  core,
  erase,
  example,
  exports,
  forms,
  layers,
  metadata,
  objects,
  optimize,
  outline,
  pages,
  redact,
  security,
  text,
  word,
];

export function loadOperations(): Map<string, OperationHandler<never, unknown>> {
  const table = new Map<string, OperationHandler<never, unknown>>();
  for (const [key, handler] of MODULES.flatMap(({ ops }) => Object.entries(ops))) {
    if (table.has(key)) throw new Error(`Duplicate engine operation: ${key}`);
    table.set(key, handler);
  }
  return table;
}
