// Operations on the conversion to Word.

export interface WordOperations {}
