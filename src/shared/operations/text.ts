// Operations on paragraphs.

export interface TextOperations {}
