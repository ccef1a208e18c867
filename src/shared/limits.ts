// Bounds on which two processes must agree.

/** Beyond either, the engine starts the undo history afresh, and the window can't replay the document. */
export const HISTORY_STEPS = 500;
export const MEMORY_CHECKPOINT = 1.2 * 2 ** 30;

/** 1 is 100 %. */
export const MIN_ZOOM = 0.1;
export const MAX_ZOOM = 64;

/** Seconds between recovery copies. */
export const RECOVERY_INTERVAL_MIN = 15;
export const RECOVERY_INTERVAL_MAX = 3600;

/** That are written into a folder at once. */
export const MOST_FILES = 2000;
export const MOST_PRINTED_PAGES = 500;

/** In bytes, of a font that text can be set in. */
export const LARGEST_FONT = 32 * 2 ** 20;
