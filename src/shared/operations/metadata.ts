// Arguments and results of the operations on a document's properties.
import type { Description } from '../description';
import type { OpResult } from '../documents';
import type { OnDocument } from './core';

export interface FontSummary {
  /** Without the tag of a subset. */
  name: string;
  type: string;
  embedded: boolean;
  subset: boolean;
  encoding: string;
}

export interface DocumentProperties extends Description {
  creator: string;
  producer: string;
  /** ISO 8601 times in UTC. */
  created: string | null;
  modified: string | null;
  version: string;
  pageCount: number;
  /** Of the page that was asked for, in points as shown. `mixed` when another page has another size. */
  pageSize: { width: number; height: number; mixed: boolean };
  fonts: FontSummary[];
  fontsTruncated: boolean;
  hasXmp: boolean;
}

export interface MetadataOperations {
  'metadata.get'(args: OnDocument & { pageIndex?: number }): DocumentProperties;
  /** Null when nothing differs. */
  'metadata.set'(args: OnDocument & { fields: Description }): OpResult | null;
}
