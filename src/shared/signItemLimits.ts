// How much the store of signatures and stamps takes.

export const MOST_SIGN_ITEMS = 60;
/** Of one picture, in base64. */
export const MOST_PNG_CHARACTERS = 4_000_000;
