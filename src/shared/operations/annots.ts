// Operations on comments.

export interface AnnotsOperations {}
