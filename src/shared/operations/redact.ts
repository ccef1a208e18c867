// Operations on redaction marks.

export interface RedactOperations {}
