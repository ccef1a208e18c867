export const NO_FIELDS = 'This document has no form fields.';
